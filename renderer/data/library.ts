import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from './account.ts'
import { ApiRequestError, apiBase } from './client.ts'
import type { Api } from './create-api.ts'
import type { LibraryResource } from './library-cache.ts'
import { t } from './texts.ts'

const pageSize = 100

/** A resource of whoever is signed in now. */
export function libraryResource<Data>(
  name: string,
  load: (api: Api) => Promise<Data>,
): LibraryResource<Data> {
  const { id, api } = account()
  return { key: `${apiBase()}:${id}:${name}`, load: () => load(api) }
}

/** What the user's library holds, for `useLibraryResource` and its like. */
export const library = {
  get meetings() {
    return libraryResource('meetings', (api) => loadSection<Meeting>(api, '/meetings'))
  },
  get actions() {
    return libraryResource('action-items', (api) => loadSection<ActionItem>(api, '/action-items'))
  },
  /** The whole people directory; it may list deleted people too. */
  get people() {
    return libraryResource('people', (api) =>
      loadPages<Person>(
        api,
        (offset) => `/people?offset=${offset}`,
        t('Could not load people. Please retry.'),
      ),
    )
  },
  /** Recordings that the service works on, has finished or has failed with. */
  get recordings() {
    return libraryResource('meeting-recordings', (api) => api<Meeting[]>('/recordings'))
  },
  /** Null when the service has no such meeting. */
  meeting(id: string) {
    return libraryResource(`meeting:${id}`, (api) => readMeeting(api, id))
  },
}

/** A meeting that isn't finished exists only as its recording. */
async function readMeeting(api: Api, id: string) {
  for (const kind of ['meetings', 'recordings']) {
    try {
      return await api<Meeting>(requestPath(kind, id))
    } catch (error) {
      if (!(error instanceof ApiRequestError) || error.status !== 404) throw error
    }
  }
  return null
}

function loadSection<Row extends { id: string }>(api: Api, path: string) {
  return loadPages<Row>(
    api,
    (offset) => (offset ? `${path}?offset=${offset}` : path),
    t('Something went wrong. Please try again.'),
  )
}

/**
 * Reads page after page, up to the first that isn't full. The more there were, the more are asked for at once: whoever has
 * thousands of rows would else wait for dozens of answers, one after another. `notAList` tells the user of an answer
 * without rows.
 */
async function loadPages<Row extends { id: string }>(
  api: Api,
  pathAt: (offset: number) => string,
  notAList: string,
) {
  // A row that arrives meanwhile moves the others: the last of one page then comes again on the next.
  const rows = new Map<string, Row>()
  for (let read = 0; ; ) {
    const next = Array.from({ length: Math.min(Math.max(read, 1), mostAtOnce) }, (_, ahead) => read + ahead)
    for (const page of await Promise.all(next.map((number) => api<Row[]>(pathAt(number * pageSize))))) {
      if (!Array.isArray(page)) throw new Error(notAList)
      for (const row of page) if (!rows.has(row.id)) rows.set(row.id, row)
      if (page.length < pageSize) return [...rows.values()]
    }
    read += next.length
  }
}

/** A browser keeps few connections to one service, and other requests need some of them. */
const mostAtOnce = 4
