/*
 * Checks how actions are judged by their due date, chosen, sorted and grouped, without a screen.
 * The day is handed in as 10 March 2026, so urgency and choice don't hang on the clock. `action`
 * fills in what a test doesn't care about, and `choice` is the user and people that both longer
 * tests start from.
 */
import { expect, test } from 'vitest'
import type { ActionItem } from '#common/records/action-item.ts'
import type { Person } from '#common/records/person.ts'
import { allActions, chooseActions, dueUrgency, groupActions } from './action-list.ts'

test.each([
  ['2026-03-09', 'overdue'],
  ['2026-03-10', 'due-soon'],
  ['2026-03-11', 'due-soon'],
  ['2026-03-12', ''],
  ['', ''],
])('on 10 March, an action due on "%s" is "%s"', (due_date, urgency) => {
  expect(dueUrgency({ due_date }, '2026-03-10')).toBe(urgency)
})

const action = (id: string, fields: Partial<ActionItem> = {}): ActionItem => ({
  id,
  content: id,
  completed: false,
  created_at: '2026-03-10T09:00:00Z',
  ...fields,
})

/**
 * The two blanks in the full name have to shrink to one, and the number under `name` has to be
 * ignored. The namesake is called like the user but isn't them.
 */
const choice = {
  filters: allActions,
  today: '2026-03-10',
  user: { email: 'ada@example.com', user_metadata: { full_name: 'Ada  Lovelace', name: 7 } },
  people: [
    { id: 'self', name: 'Ada', is_self: true },
    { id: 'namesake', name: 'Ada Lovelace', is_self: false },
  ] as Person[],
}
const idsOf = (actions: readonly ActionItem[]) => actions.map(({ id }) => id)

test('finds the user’s own actions by their person, and by name only where nobody is known', () => {
  const actions = [
    action('by person', { assignee_person_id: 'self', assignee: 'Somebody' }),
    action('of a namesake', { assignee_person_id: 'namesake', assignee: 'Ada Lovelace' }),
    action('by name', { assignee: ' ada lovelace ' }),
    action('by address', { assignee: 'Ada@example.com' }),
    action('of nobody', { assignee: '' }),
  ]
  const mine = chooseActions(actions, { ...choice, filters: { mine: true, due: '' } })
  expect(idsOf(mine)).toEqual(['by person', 'by name', 'by address'])
})

test('shows the newest first, and what is due first where that is asked for', () => {
  // 'new' was made at 10:00+01:00, the same moment as the 09:00Z of 'later', so the two keep their
  // order. An unreadable date goes last.
  const actions = [
    action('undated', { created_at: '', due_date: '2026-03-11' }),
    action('old', { created_at: '2026-03-10T08:00:00Z', due_date: '2026-03-10' }),
    action('new', { created_at: '2026-03-10T10:00:00+01:00', due_date: '2026-03-11' }),
    action('later', { due_date: '2026-04-01' }),
  ]
  expect(idsOf(chooseActions(actions, choice))).toEqual(['new', 'later', 'old', 'undated'])
  const filters = { mine: false, due: 'due-soon' } as const
  const groups = groupActions(chooseActions(actions, { ...choice, filters }), filters)
  // 'later' is filtered out. Within the first group the 10th comes before the 11th, though 'new'
  // is newer.
  expect(groups.map(([, rows]) => idsOf(rows))).toEqual([['old', 'new'], ['undated']])
})
