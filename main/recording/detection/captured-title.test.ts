/*
 * Checks how a detected call gets its name, from the window's title and from the calendar.
 * callTitle is tried on the window's title alone, matchingCalendarEvent on events around a fixed
 * moment, and capturedMeetingTitle on both together. The call and event helpers fill in defaults,
 * so a row spells out just what matters to it.
 */
import { expect, test } from 'vitest'
import type { MeetingPlatform } from '#bridge/contract.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { DetectedCall } from '../equipment/meeting-detection.ts'
import { matchingCalendarEvent } from './calendar-match.ts'
import { callTitle, capturedMeetingTitle } from './captured-title.ts'

const now = Date.parse('2026-05-04T09:00:00Z')
/** Minutes from now. */
const at = (minutes: number) => new Date(now + minutes * 60_000).toISOString()

const call = (platform: MeetingPlatform, windowTitle: string): DetectedCall => ({
  key: platform,
  platform,
  appName: 'app',
  windowTitle,
})
/**
 * Unless changed, an event began a minute ago, lasts half an hour and links to a Zoom meeting, so
 * its time and platform fit a Zoom call at now.
 */
const event = (title: string, changes: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id: title,
  title,
  start: at(-1),
  end: at(29),
  allDay: false,
  meetingUrl: 'https://us02web.zoom.us/j/81234567890?pwd=x',
  ...changes,
})
const meetUrl = 'https://meet.google.com/abc-defg-hij'

// Runs of spaces become one, a bare Meet code or meeting number is no name, and 240 characters are
// still accepted where 241 are not.
test.each([
  ['google_meet', 'Meet - Design   review - Google Chrome', 'Design review'],
  ['google_meet', 'Meet - abc-defg-hij', undefined],
  ['teams', 'Meeting with Budget team | Microsoft Teams', 'Budget team'],
  ['teams', 'Meeting | Quarterly review | Microsoft Teams', 'Quarterly review'],
  ['teams', 'Quarterly review | Meeting | Microsoft Teams - Microsoft Edge', 'Quarterly review'],
  ['zoom', 'Zoom Meeting - Sprint planning', 'Sprint planning'],
  ['zoom', 'Zoom Meeting', undefined],
  ['zoom', 'Meeting ID: 812 3456 7890', undefined],
  ['zoom', 'x'.repeat(240), 'x'.repeat(240)],
  ['zoom', 'x'.repeat(241), undefined],
  ['slack', 'Huddle with Ada', undefined],
] as const)('a %s window called “%s” names its meeting %s', (platform, title, expected) => {
  expect(callTitle(title, platform)).toBe(expected)
})

const sprint = event('Sprint planning')
/**
 * No event below is called Retrospective, so this call can match by time alone, and that word in a
 * result shows that the window's title was used.
 */
const inZoom = call('zoom', 'Zoom Meeting - Retrospective')

// Copies of one event count as one, but two names leave the choice open. The event in six minutes
// is within the ten-minute tolerance of matchingCalendarEvent and still gives no name here.
test.each<[string, DetectedCall | null, CalendarEvent[], string]>([
  ['its event', inZoom, [event(' Sprint planning ')], ' Sprint planning '],
  ['one event from two calendars', inZoom, [sprint, { ...sprint, id: 'copy' }], 'Sprint planning'],
  ['one meeting under two names', inZoom, [sprint, event('Planning')], 'Retrospective'],
  ['an event without an end', inZoom, [event('Sprint', { start: at(-9), end: undefined })], 'Sprint'],
  ['… that began long ago', inZoom, [event('Sprint', { start: at(-11), end: undefined })], 'Retrospective'],
  ['an event still to come', inZoom, [event('Sprint', { start: at(6) })], 'Retrospective'],
  ['an event that says nothing', inZoom, [event('Meeting')], 'Retrospective'],
  ['no call', null, [sprint], 'New meeting'],
])('a recording is named after %s', (_case, detected, events, title) => {
  expect(capturedMeetingTitle(detected, events, now).title).toBe(title)
})

// An address in the window decides alone: with another code the event isn't taken, even though its
// time fits. Codes are compared in lower case and numbers without spaces, so 812 3456 7890 finds
// /j/81234567890. The tolerance of ten minutes accepts an end 9 minutes ago and refuses one 11
// minutes ago.
test.each<[string, DetectedCall, CalendarEvent[], string | undefined]>([
  [
    'another code',
    call('google_meet', 'Meet - xyz-defg-hij'),
    [event('Sprint', { meetingUrl: meetUrl })],
    undefined,
  ],
  [
    'its code',
    call('google_meet', 'Meet - ABC-defg-hij'),
    [event('Sprint', { meetingUrl: meetUrl })],
    'Sprint',
  ],
  ['its number', call('zoom', 'Meeting ID: 812 3456 7890'), [sprint], 'Sprint planning'],
  [
    'a name among several',
    call('zoom', 'Sprint planning'),
    [sprint, event('Retro', { meetingUrl: 'https://zoom.us/j/1' })],
    'Sprint planning',
  ],
  ['only the time, twice', inZoom, [sprint, event('Poker', { id: '2' })], undefined],
  ['an event that ended 9 minutes ago', inZoom, [event('Sprint', { end: at(-9) })], 'Sprint'],
  ['… 11 minutes ago', inZoom, [event('Sprint', { end: at(-11) })], undefined],
  ['an event in 11 minutes', inZoom, [event('Sprint', { start: at(11) })], undefined],
  ['an event of the whole day', inZoom, [event('Sprint', { allDay: true })], undefined],
  ['another platform’s event', inZoom, [event('Sprint', { meetingUrl: meetUrl })], undefined],
])('the event of a call with %s', (_case, detected, events, title) => {
  expect(matchingCalendarEvent(detected, events, now)?.title).toBe(title)
})
