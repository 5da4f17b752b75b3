import type { ActionItem } from '#common/records/action-item.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { makeAgenda } from '../lively-account/agenda.ts'
import { createDays } from '../lively-account/days.ts'
import type { Account } from '../world.ts'
import { documentOf, refuse } from './requests.ts'

/** Meetings and their recordings are the same rows, newest first. */
export const meetingsOf = (account: Account) => documentOf<Meeting[]>(account, '/meetings', () => [])

export const requireMeeting = (account: Account, id: string) =>
  meetingsOf(account).find((meeting) => meeting.id === id) ?? refuse(404, 'Meeting not found')

export const actionItemsOf = (account: Account) =>
  documentOf<ActionItem[]>(account, '/action-items', () => [])

/** The user's own person always has the account's name. */
export function peopleOf(account: Account) {
  const { id, email } = account.user
  const people = documentOf<Person[]>(account, '/people', () => [{ id, name: '', email, is_self: true }])
  for (const person of people) if (person.is_self) person.name = nameOf(account)
  return people
}

/** What the user's calendar holds, connected or not. */
export const eventsOf = (account: Account) =>
  documentOf<CalendarEvent[]>(account, '/calendar-events', () => makeAgenda(createDays(Date.now())))

/** What the account's user is called. */
export function nameOf({ user }: Account) {
  const { display_name, full_name, name } = user.user_metadata
  const given = [display_name, full_name, name].find((text) => typeof text === 'string' && text)
  return typeof given === 'string' ? given : (user.email.split('@')[0] ?? user.email)
}
