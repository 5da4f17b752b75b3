/*
 * Checks the rules of the meeting library on small hand-made records: processing phase,
 * participants, length, transcript edits, search, and which person a name stands for. Two helpers
 * fill in what a record needs, so that a case names only what matters to it.
 */
import { describe, expect, test } from 'vitest'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { tabs, tabText } from '../detail/tab-content.ts'
import { matchesAction, matchesMeeting } from './library-search.ts'
import { duration, patchTranscript, people } from './meeting-facts.ts'
import { isMeetingHistoryAvailable, meetingProcessingPhase } from './meeting-state.ts'
import { attendeeEmails, avatarPerson, matchMeetingPerson, orderMeetingAttendees } from './people-matching.ts'

const say = (speaker: string, text = '', end = 0) => ({ speaker, text, start: 0, end })
const person = (id: string, name: string, more: Partial<Person> = {}): Person => ({
  id,
  name,
  email: null,
  is_self: false,
  ...more,
})

// Uploading wins over everything else. After that a processing_status decides alone: a failed one
// gives no phase even while the status says transcribing.
test.each([
  [{ status: 'uploading', processing_status: 'running' }, 'uploading'],
  [{ status: 'ready', processing_status: 'running' }, 'notes'],
  [{ status: 'ready', processing_status: 'running', processing_stage: 'ready' }, undefined],
  [{ status: 'transcribing', processing_status: 'failed' }, undefined],
  [{ status: 'preparing' }, 'transcript'],
  [{}, undefined],
])('of %o the service is at: %s', (meeting, phase) => {
  expect(meetingProcessingPhase(meeting)).toBe(phase)
})

test('what belongs to the library, who took part, and for how long', () => {
  expect(
    ['scheduled', 'capturing', 'canceled', 'failed', undefined].map((status) =>
      isMeetingHistoryAvailable({ status }),
    ),
  ).toEqual([false, false, false, true, true])
  const meeting: Meeting = {
    id: 'm',
    title: '',
    participants: ['Tom'],
    added_attendees: ['Ana', 'Speaker 1'],
    anonymous_speakers: ['Speaker 1'],
  }
  expect(people(meeting)).toEqual(['Tom', 'Ana'])
  // An empty list of utterances still counts as known speakers, so Tom from the participants is
  // not taken; only the added Ana is left.
  expect(people({ ...meeting, utterances: [] })).toEqual(['Ana'])
  // A duration of 0 counts as unknown, and the latest end, 95.5 rather than 30, stands in for it.
  expect(duration({ ...meeting, duration: 0, utterances: [say('a', '', 30), say('b', '', 95.5)] })).toBe(95.5)
})

test('a service may also give null for what a meeting lacks', () => {
  const lacking = {
    utterances: null,
    participants: null,
    added_attendees: null,
    notes: null,
    transcript: null,
  }
  const meeting = { id: 'm', title: 'Budget', ...lacking } as unknown as Meeting
  // With no ends to compare, the 0 given to Math.max is the result; without it this would be
  // -Infinity.
  expect(duration(meeting)).toBe(0)
  expect(people(meeting)).toEqual([])
  expect(matchesMeeting('budget', meeting)).toBe(true)
  expect(tabs.map((tab) => tabText(meeting, tab))).toEqual(['', ''])
})

test('a transcript changes only where it still says what was replaced', () => {
  const meeting: Meeting = { id: 'm', title: '', utterances: [say('Ana', 'Helo'), say('Tom', 'Hi')] }
  expect(patchTranscript(meeting, 0, 'Hello', 'Helo').utterances?.map(({ text }) => text)).toEqual([
    'Hello',
    'Hi',
  ])
  // toBe asks for the very same object: a refused change makes no copy. Index 7 below is refused
  // too, since there is no such utterance.
  expect(patchTranscript(meeting, 0, 'Hello', 'Hallo')).toBe(meeting)
  expect(patchTranscript(meeting, 7, 'Hello', 'Helo')).toBe(meeting)
  // Without an index the plain transcript is meant, and a missing one counts as empty text.
  expect(patchTranscript(meeting, undefined, 'All', '').transcript).toBe('All')
})

const ana = person('1', 'Ana Núñez', { email: 'ana@example.com', meeting_ids: ['m'] })
test.each([
  ['  ', true],
  ['nunez BUDGET', true],
  ['zoom', true],
  ['ana@example', true],
  ['budget tom', false],
])('a search for "%s" finds the meeting: %s', (query, isFound) => {
  const meeting = { id: 'm', title: 'Budget', participants: ['Ana Núñez'], source: 'zoom' }
  expect(matchesMeeting(query, meeting, [ana])).toBe(isFound)
})

test('events are found by their platform, actions by whoever has them', () => {
  const event = {
    id: 'e',
    title: 'Call',
    start: '',
    allDay: false,
    meetingUrl: 'https://us02web.zoom.us/j/1',
  }
  // Neither title nor source says zoom here, so the platform has to come from the meeting's
  // address.
  expect(matchesMeeting('zoom', event)).toBe(true)
  const action = {
    id: 'a',
    content: 'Order paint',
    completed: false,
    created_at: '',
    assignee_person_id: '1',
  }
  // The action holds only a person's id; the directory turns it into the address that is searched.
  expect([matchesAction('ana@', action, [ana]), matchesAction('ben', action, [ana])]).toEqual([true, false])
})

describe('of several with one name', () => {
  const linked = person('1', 'Ana', { email: 'a@x.io', meeting_ids: ['m'] })
  const titled = person('2', 'Ana', { meeting_ids: ['m'], meeting_title: 'Budget' })
  const deleted = person('3', 'ana ', { deleted_at: '2026-01-01', aliases: ['old'] })
  // In the first case only person 1 is linked to the meeting. In the second both are, so the title
  // picks person 2, but the addresses ignore titles and stay empty. In the third the avatar skips
  // the deleted namesake, while the other two lookups still count it and find no single person.
  test.each([
    [[linked, person('4', 'Ana')], '1', '1', ['a@x.io']],
    [[linked, titled], '2', '2', []],
    [[person('4', 'Ana'), deleted], '4', undefined, []],
  ])('%#: the one from the meeting is meant', (all, avatar, match, emails) => {
    expect(avatarPerson(all, 'Ana', undefined, 'm', 'Budget')?.id).toBe(avatar)
    expect(matchMeetingPerson('Ana', all, 'Budget', 'm')?.id).toBe(match)
    expect(attendeeEmails(['Ana'], 'm', all)).toEqual(emails)
  })

  test('an id counts more than a name', () => {
    // The alias belongs to somebody deleted, and an id that finds nobody does not fall back to the
    // name, though another Ana is present.
    expect(avatarPerson([linked, deleted], 'Ana', 'old')).toBeUndefined()
    expect(avatarPerson([{ ...linked, aliases: ['old'] }], 'Tom', 'old')?.id).toBe('1')
  })
})

test('the organizer who spoke stands first, the user last', () => {
  const meeting: Meeting = {
    id: 'm',
    title: 'Budget',
    utterances: [say('Tom'), say('Ana')],
    avatar: { name: 'ANA', source: 'organizer' },
  }
  const me = person('9', 'Mira', { is_self: true })
  // Ana is in no directory, so the organizer is recognized by name, whatever its capitals. She
  // gets 0, Tom 1 and Mira, the user, 2.
  expect(orderMeetingAttendees(['Mira', 'Tom', 'Ana'], [me], meeting)).toEqual(['Ana', 'Tom', 'Mira'])
  // An organizer who said nothing ranks like anybody else, and equal ranks keep the order they
  // were given in.
  expect(orderMeetingAttendees(['Tom', 'Ana'], [], { ...meeting, utterances: [] })).toEqual(['Tom', 'Ana'])
})
