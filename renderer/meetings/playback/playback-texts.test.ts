/*
 * Checks the clock reading and the expiry label at the values where their wording changes, such as
 * the full hour or day 30.
 */
import { expect, test, vi } from 'vitest'
import { expiryLabel, playbackClock } from './playback-texts.ts'

test.each([
  [0, '0:00'],
  [59.9, '0:59'],
  [61, '1:01'],
  [3599, '59:59'],
  [3600, '1:00:00'],
  [3725, '1:02:05'],
  [-4, '0:00'],
  [undefined, '0:00'],
])('%s seconds are %s', (seconds, text) => expect(playbackClock(seconds)).toBe(text))

test.each([
  [-1, 'Expired'],
  [1 / 24, 'Expires in 1 day'],
  [29, 'Expires in 29 days'],
  [30, 'Expires in 1 month'],
  [44, 'Expires in 1 month'],
  [45, 'Expires in 2 months'],
  [75, 'Expires in 3 months'],
])('what ends in %s days: %s', (days, text) => {
  // Time stands still, so the label measures exactly the row's days: 1 / 24 is one hour and rounds
  // up.
  vi.spyOn(Date, 'now').mockReturnValue(Date.parse('2027-03-01T10:00:00Z'))
  expect(expiryLabel(new Date(Date.now() + days * 86_400_000).toISOString())).toBe(text)
  vi.restoreAllMocks()
})

test('a date that can’t be read promises nothing', () => expect(expiryLabel('soon')).toBeUndefined())
