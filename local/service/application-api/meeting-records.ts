import type { ActionItem } from '#common/records/action-item.ts'
import type { CalendarAgenda } from '#common/records/calendar.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import type { Account } from '../world.ts'
import { documentOf } from './requests.ts'

/** Meetings and their recordings are the same rows, newest first. */
export const meetingsOf = (account: Account) => documentOf<Meeting[]>(account, '/meetings', () => [])

export const actionItemsOf = (account: Account) =>
  documentOf<ActionItem[]>(account, '/action-items', () => [])

export const peopleOf = (account: Account) =>
  documentOf<Person[]>(account, '/people', () => [
    { id: account.user.id, name: nameOf(account), email: account.user.email, is_self: true },
  ])

export const agendaOf = (account: Account) =>
  documentOf<CalendarAgenda>(account, '/calendar-events', () => ({ connected: false, items: [] }))

function nameOf({ user }: Account) {
  const { display_name, full_name, name } = user.user_metadata
  const given = [display_name, full_name, name].find((text) => typeof text === 'string' && text)
  return typeof given === 'string' ? given : (user.email.split('@')[0] ?? user.email)
}
