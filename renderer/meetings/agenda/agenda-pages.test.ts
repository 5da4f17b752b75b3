/*
 * Checks how events are spread over agenda pages and how overlapping blocks are joined. `at` and
 * `days` build events in October 2026, and `page` condenses the result of `agendaPage` into a
 * string, so that each case fits into a table row.
 */
import { expect, test } from 'vitest'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { agendaPage, mergeCalendarEvents } from './agenda-pages.ts'

/**
 * Months count from 0, so this is 21 October, at nine in the morning local time. What ended
 * earlier that day must not appear.
 */
const now = new Date(2026, 9, 21, 9)

/** "21 10:00" on an October day, for an hour. Days below 1 and above 31 are those of the months around it. */
function at(when: string, details: Partial<CalendarEvent> = {}): CalendarEvent {
  // Only the day and the hour are used; the minutes stay in the id and title alone. "21 8:30"
  // therefore starts at 8:00.
  const [day, hour] = when.split(/[ :]/).map(Number) as [number, number]
  const start = new Date(2026, 9, day, hour)
  const end = new Date(2026, 9, day, hour + 1)
  return {
    id: when,
    title: when,
    start: start.toISOString(),
    end: end.toISOString(),
    allDay: false,
    ...details,
  }
}

/** So many events on each of these days. */
const days = (counts: Record<number, number>) =>
  Object.entries(counts).flatMap(([day, count]) =>
    Array.from({ length: count }, (_, index) => at(`${day} ${10 + index}:00`)),
  )

/**
 * Within this function `at` is the current time of the case and hides the helper of that name.
 */
function page(events: CalendarEvent[], { offset = 0, isPhone = false, searchQuery = '', at = now } = {}) {
  const { days, next } = agendaPage(offset, events, { now: at, isPhone, searchQuery })
  // "21:3 22:2 > 2" reads as three events on the 21st, two on the 22nd, and the next page
  // beginning two days from today. The counts include events beyond a day's limit.
  return `${days.map(({ date, events }) => `${date.getDate()}:${events.length}`).join(' ')} > ${next}`
}

// A day takes 76px plus 53px for each further visible event. Seven days with one event make 7 × 76
// = 532, exactly the page height. Four days with two make 4 × 129 = 516 and would fit, but their
// eight events exceed the seven of a glance, so the fourth day moves on.
test.each([
  ['three days fill the height', days({ 21: 3, 22: 2, 23: 2, 24: 2 }), {}, '21:3 22:2 23:2 > 3'],
  [
    'seven days with one event fit exactly',
    days({ 21: 1, 22: 1, 23: 1, 24: 1, 25: 1, 26: 1, 27: 1, 28: 1 }),
    {},
    '21:1 22:1 23:1 24:1 25:1 26:1 27:1 > 7',
  ],
  [
    'a glance takes in seven events',
    days({ 22: 2, 23: 2, 24: 2, 25: 2 }),
    { offset: 1 },
    '22:2 23:2 24:2 > 4',
  ],
  ['a phone has three days', days({ 21: 5, 22: 2, 23: 1, 24: 1 }), { isPhone: true }, '21:5 22:2 23:1 > 3'],
  ['today stands there without events', days({ 23: 1 }), {}, '21:0 23:1 > 3'],
  ['later pages begin with an event', days({ 21: 1, 25: 1 }), { offset: 3 }, '25:1 > 5'],
  ['an empty week is turned over whole', [], { offset: 7 }, '28:0 > 14'],
  [
    'a search finds everything at once',
    days({ 21: 5, 22: 9, 23: 9 }),
    { searchQuery: '10' },
    '21:1 22:1 23:1 > 3',
  ],
  [
    'what has ended, or lasts all day, is no meeting to come',
    [at('21 7:00'), at('21 8:30', { end: undefined }), at('22 0:00', { start: '2026-10-22', allDay: true })],
    {},
    '21:0 > 7',
  ],
  [
    'a calendar’s mistake takes nothing else away',
    [at('22 10:00', { start: 'soon' }), at('23 10:00')],
    {},
    '21:0 23:1 > 3',
  ],
])('%s', (_, events, view, expected) => {
  expect(page(events, view)).toBe(expected)
})

test('what began yesterday and goes on stands before today', () => {
  const party = at('21 23:00', { end: new Date(2026, 9, 22, 2).toISOString() })
  // The party is filed under the day it began, the 21st, though it ends at 2:00 on the 22nd. The
  // next offset still counts from today: the last day shown is today itself, which gives 1.
  expect(page([at('22 10:00'), party], { at: new Date(2026, 9, 22, 0, 30) })).toBe('21:1 22:1 > 1')
})

test('an event of two blocks is listed once, as the first tells it', () => {
  // The undefined range stands for a block without a result, which must not disturb the others.
  const [one, other] = [at('21 10:00'), at('22 10:00')]
  expect(mergeCalendarEvents([[one], undefined, [{ ...one, title: 'Later' }, other]])).toEqual([one, other])
})
