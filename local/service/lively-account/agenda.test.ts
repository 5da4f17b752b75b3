/*
 * Checks on which days the agenda has its first meetings, whatever the hour it is made.
 */
import { expect, test } from 'vitest'
import { makeAgenda } from './agenda.ts'
import { createDays } from './days.ts'

test('has meetings today and on the next two working days, at every hour of a week', () => {
  const monday = new Date(2026, 11, 21)
  for (let hour = 0; hour < 7 * 24; hour++) {
    // Hours above 23 run on into the following days: hour 24 is Tuesday at 0:30.
    const days = createDays(new Date(monday).setHours(hour, 30))
    const starts = makeAgenda(days)
      .filter(({ allDay }) => !allDay)
      .map(({ start }) => new Date(start).toDateString())
    const expected = [0, 1, 2].map((offset) => new Date(days.on(offset, '12:00')).toDateString())
    expect([...new Set(starts)].slice(0, 3), `hour ${hour}`).toEqual(expected)
  }
})
