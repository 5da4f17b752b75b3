import type { ActionItem } from '#common/records/action-item.ts'
import type { Person } from '#common/records/person.ts'
import { compareText } from '#renderer/data/compare-text.ts'
import { t } from '#renderer/data/texts.ts'
import { dateGroup } from '../library/meeting-list.ts'

type User = { email?: string; user_metadata: Record<string, unknown> }

export type ActionFilters = { mine: boolean; due: '' | 'due-soon' | 'overdue' }

export const allActions: ActionFilters = { mine: false, due: '' }

/** Whether an action was due before `today`, is due then or on the next day, or has time. */
export function dueUrgency({ due_date: due }: Pick<ActionItem, 'due_date'>, today: string) {
  if (!due) return ''
  if (due < today) return 'overdue'
  return due <= dayAfter(today) ? 'due-soon' : ''
}

/** Days of the calendar have no zone: in this one all are equally long. */
const dayAfter = (day: string) =>
  new Date(Date.parse(`${day}T12:00Z`) + 86_400_000).toISOString().slice(0, 10)

const plain = (name: unknown) =>
  typeof name === 'string' ? name.trim().replace(/\s+/g, ' ').toLocaleLowerCase() : ''

/** Tells which actions are the user's: by the person they are given to, or by the name where nobody is known. */
function ownedBy(user: User | null, people: readonly Person[]) {
  const { display_name, full_name, name } = user?.user_metadata ?? {}
  const names = new Set([user?.email, display_name, full_name, name].map(plain).filter(Boolean))
  const self = new Set(people.filter(({ is_self }) => is_self).map(({ id }) => id))
  return ({ assignee_person_id: id, assignee }: ActionItem) =>
    id ? self.has(id) : names.has(plain(assignee))
}

type Choice = {
  filters: ActionFilters
  today: string
  user: User | null
  people: readonly Person[]
}

/** What the list shows, newest first. */
export function chooseActions(actions: readonly ActionItem[], { filters, today, user, people }: Choice) {
  const isMine = ownedBy(user, people)
  const madeAt = ({ created_at }: ActionItem) => Date.parse(created_at) || Number.NEGATIVE_INFINITY
  return actions
    .filter(
      (action) =>
        (!filters.due || dueUrgency(action, today) === filters.due) && (!filters.mine || isMine(action)),
    )
    .toSorted((one, other) => madeAt(other) - madeAt(one) || 0)
}

/** By the day on which they were made; where it matters when they are due, the first of these first. */
export function groupActions(actions: readonly ActionItem[], { due }: ActionFilters) {
  const groups = [...Map.groupBy(actions, ({ created_at }) => dateGroup(created_at))]
  const dueFirst = (one: ActionItem, other: ActionItem) =>
    compareText(one.due_date ?? '', other.due_date ?? '')
  return due ? groups.map(([label, rows]) => [label, rows.toSorted(dueFirst)] as const) : groups
}

/** Why there is nothing to see. */
export function emptyText({ mine, due }: ActionFilters, search: string) {
  if (search.trim()) return t('No matches found.')
  if (due === 'due-soon') return mine ? t('No assigned actions due soon.') : t('No actions due soon.')
  if (due === 'overdue') return mine ? t('No overdue assigned actions.') : t('No overdue actions.')
  return mine ? t('No actions assigned to you.') : t('Actions from your meetings will appear here.')
}
