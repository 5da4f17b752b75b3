/*
 * Checks how many chips fit, close to the widths where the number changes.
 */
import { expect, test } from 'vitest'
import { fittingChips } from './fitting-chips.ts'

// Three chips and two gaps take 320. Two chips beside the sign need 210 + 10 + 28 = 248, so 246
// holds only one.
test.each([
  { available: 320, fits: 3, why: 'all, without room for what tells of others' },
  { available: 319, fits: 2, why: 'two and the sign' },
  { available: 246, fits: 1, why: 'the gap before the sign counts' },
  { available: 30, fits: 0, why: 'no room for anybody' },
])('$available pixels hold $fits of three chips: $why', ({ available, fits }) => {
  expect(fittingChips([100, 100, 100], { available, gap: 10, reserve: 28 })).toBe(fits)
})
