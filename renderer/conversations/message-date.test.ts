/*
 * Checks the day and time labels of messages against a clock held at 8:30 on 1 January 2026, where
 * yesterday lies in another month and year.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageDate } from './message-date.ts'

// Only `Date` is faked; timers stay real.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 1, 8, 30) }))
afterEach(() => vi.useRealTimers())

test.each([
  [new Date(2026, 0, 1, 0, 5), 'Today 12:05 AM'],
  [new Date(2025, 11, 31, 21, 5), 'Yesterday 9:05 PM'],
  [new Date(2025, 11, 30, 9, 0), 'Dec 30, 2025 9:00 AM'],
  [new Date(2026, 4, 2, 14, 0), 'May 2 2:00 PM'],
])('%s reads "%s"', (date, label) => {
  // Newer locale data puts a narrow space before "AM".
  expect(messageDate(date.toISOString()).replace(/\s/g, ' ')).toBe(label)
})
