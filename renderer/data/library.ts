import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from './account.ts'
import { apiBase } from './client.ts'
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
  meeting(id: string) {
    return libraryResource(`meeting:${id}`, (api) => api<Meeting>(requestPath('meetings', id)))
  },
}

function loadSection<Row>(api: Api, path: string) {
  return loadPages<Row>(
    api,
    (offset) => (offset ? `${path}?offset=${offset}` : path),
    t('Something went wrong. Please try again.'),
  )
}

/** Reads page after page, up to the first that isn't full. `notAList` tells the user of an answer without rows. */
async function loadPages<Row>(api: Api, pathAt: (offset: number) => string, notAList: string) {
  const rows: Row[] = []
  for (;;) {
    const page = await api<Row[]>(pathAt(rows.length))
    if (!Array.isArray(page)) throw new Error(notAList)
    rows.push(...page)
    if (page.length < pageSize) return rows
  }
}
