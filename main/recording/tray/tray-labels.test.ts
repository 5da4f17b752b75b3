/*
 * Checks the tray's texts and its choice of events against a fixed moment. Events are placed in
 * minutes from that moment, so negative numbers lie in the past.
 */
import { expect, test } from 'vitest'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { trayCalendarLabel, trayCalendarView, trayEventUrl, trayMenuLabel } from './tray-labels.ts'

/**
 * 9:00 on 4 May in local time, as months count from 0. Local, because the code takes its midnights
 * from the local day too.
 */
const now = new Date(2026, 4, 4, 9).getTime()
const at = (minutes: number) => new Date(now + minutes * 60_000).toISOString()
const event = (start: number, end: number, fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id: `${start}`,
  title: 'Standup',
  start: at(start),
  end: at(end),
  allDay: false,
  ...fields,
})

// Minutes round up: 1.5 becomes 2, and half a minute left becomes 1. An event 60 minutes away
// shows and one 61 away doesn't, while one that ends exactly now is over. The long title keeps 15
// characters and the ellipsis, 16 in all.
test.each([
  [[event(1.5, 30)], 'Standup · in 2m', 'Standup · in 2m'],
  [[event(-20, 0.5)], 'Standup (1m left)', 'Standup (1m left)'],
  [[event(60, 90)], 'Standup · in 60m', 'Standup · in 60m'],
  [[event(61, 90)], '', ''],
  [[event(-30, 0), event(30, 40)], 'Standup · in 30m', 'Standup · in 30m'],
  [
    [event(5, 30, { title: 'Quarterly\nplanning 2026' })],
    'Quarterly plann… · in 5m',
    'Quarterly planning 2026 · in 5m',
  ],
  [[event(5, 30, { allDay: true }), event(5, 30, { start: 'soon' })], '', ''],
  [[event(5, 30, { title: ' \n ' })], 'Untitled event · in 5m', 'Untitled event · in 5m'],
])('of %o the icon says "%s"', (events, title, tooltip) => {
  expect(trayCalendarView(events, now)).toMatchObject({ title, tooltip })
})

test('today begins and ends at midnight, whatever goes on across it', () => {
  // Minus 540, the minutes from nine o'clock back to midnight.
  const midnight = (new Date(2026, 4, 4).getTime() - now) / 60_000
  const events = [
    event(midnight - 30, midnight + 30, { id: 'across' }),
    event(midnight - 60, midnight - 30, { id: 'yesterday' }),
    event(midnight + 24 * 60, midnight + 25 * 60, { id: 'tomorrow' }),
    event(0, 30, { id: 'whole day', allDay: true }),
  ]
  expect(trayCalendarView(events, now).today.map(({ id }) => id)).toEqual(['across'])
})

test('a long text is cut between characters', () => {
  // Each family is one visible character made of 8 UTF-16 units. 45 of them exceed the limit of
  // 44, so 43 and the ellipsis remain.
  expect(trayMenuLabel('👩‍👩‍👧'.repeat(45))).toBe(`${'👩‍👩‍👧'.repeat(43)}…`)
  expect(trayMenuLabel('👩‍👩‍👧'.repeat(44))).toHaveLength('👩‍👩‍👧'.length * 44)
})

test('an event is named with its times, and opens only on the web', () => {
  // `\s` also matches the narrow no-break space that some formatters put before AM.
  expect(trayCalendarLabel(event(0, 30))).toMatch(/^9:00\sAM – 9:30\sAM · Standup$/)
  expect(trayCalendarLabel({ ...event(0, 30), end: undefined })).toMatch(/^9:00\sAM · Standup$/)
  const eventUrl = 'https://calendar.example.com/1'
  expect(trayEventUrl(event(0, 30, { meetingUrl: 'zoommtg://x', eventUrl }))).toBe(eventUrl)
  expect(trayEventUrl(event(0, 30, { meetingUrl: 'file:///etc/passwd' }))).toBeUndefined()
})
