import { urlPlatform } from '#common/meeting-hosts.ts'
import type { ActionItem } from '#common/records/action-item.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { attendeeEmails } from './people-matching.ts'

/** How people call the places where meetings happen. */
const sources: Record<string, string> = {
  google_meet: 'Google Meet',
  teams: 'Microsoft Teams',
  zoom: 'Zoom',
  slack: 'Slack',
  whatsapp: 'WhatsApp',
  phone_call: 'Phone call',
  desktop: 'Desktop',
  microphone: 'In-person',
}

type Field = string | null | undefined | readonly Field[]

const flatten = (field: Field): string =>
  typeof field === 'string' ? field : Array.isArray(field) ? field.map(flatten).join(' ') : ''
const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLocaleLowerCase()

/** Whether every word of the query stands somewhere in the fields, whatever its accents and capitals. */
const matchesLibrarySearch = (query: string, ...fields: Field[]) => hasWords(plain(flatten(fields)), query)

const hasWords = (text: string, query: string) => wordsOf(query).every((word) => text.includes(word))

/** All rows of a list are asked for the same words. */
let asked = { query: '', words: [''] }
function wordsOf(query: string) {
  if (asked.query !== query) asked = { query, words: plain(query).split(/\s+/) }
  return asked.words
}

/** What a row is found by, and with which directory that was put together: each key of a search asks again. */
const texts = new WeakMap<object, { directory: readonly Person[]; text: string }>()

function textOf(row: Meeting | CalendarEvent, directory: readonly Person[]) {
  const known = texts.get(row)
  if (known?.directory === directory) return known.text
  const { id, title, participants, added_attendees, source } = row as Meeting
  const names = [...(participants ?? []), ...(added_attendees ?? [])]
  const platform = source ?? urlPlatform((row as CalendarEvent).meetingUrl) ?? ''
  const place = Object.hasOwn(sources, platform) ? sources[platform] : ''
  const text = plain(flatten([title, names, attendeeEmails(names, id, directory), place]))
  texts.set(row, { directory, text })
  return text
}

const nobody: readonly Person[] = []

export function matchesMeeting(query: string, row: Meeting | CalendarEvent, directory = nobody) {
  return !query.trim() || hasWords(textOf(row, directory), query)
}

export function matchesAction(query: string, row: ActionItem, directory: readonly Person[] = []) {
  const { content, description, assignee, assignee_person_id, meeting_title } = row
  const person = directory.find(({ id }) => id === assignee_person_id)
  return matchesLibrarySearch(query, content, description, assignee, meeting_title, person?.email)
}
