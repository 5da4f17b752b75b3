import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { account } from './account.ts'
import { t } from './texts.ts'

type LibraryRows = { meetings: Meeting; 'action-items': ActionItem }

const pageSize = 100

/** All meetings or all action items of the user. */
export async function loadLibrary<Section extends keyof LibraryRows>(section: Section) {
  return loadPages<LibraryRows[Section]>(
    (offset) => (offset ? `/${section}?offset=${offset}` : `/${section}`),
    t('Something went wrong. Please try again.'),
  )
}

/** The whole people directory; it may list deleted people too. */
export async function loadPeople() {
  return loadPages<Person>((offset) => `/people?offset=${offset}`, t('Could not load people. Please retry.'))
}

/** Reads page after page, up to the first that isn't full. `notAList` tells the user of an answer without rows. */
async function loadPages<Row>(pathAt: (offset: number) => string, notAList: string) {
  const { api } = account()
  const rows: Row[] = []
  for (;;) {
    const page = await api<Row[]>(pathAt(rows.length))
    if (!Array.isArray(page)) throw new Error(notAList)
    rows.push(...page)
    if (page.length < pageSize) return rows
  }
}
