/*
 * Checks the placement by its numbers, down to a window too small for any screen.
 */
import { expect, test } from 'vitest'
import { viewerBounds } from './viewer-bounds.ts'

// Third row: 400 - 52 - 8 leaves 340, so the width is 340 × 1.6 = 544 and x is (1000 - 544) / 2 =
// 228.
test.each([
  [[1000, 700], 1.6, false, { x: 50, y: 52, width: 900, height: 563 }],
  [[1000, 700], 1.6, true, { x: 50, y: 112, width: 900, height: 563 }],
  [[1000, 400], 1.6, false, { x: 228, y: 52, width: 544, height: 340 }],
  [[10, 10], 1.6, true, { x: 5, y: 112, width: 1, height: 1 }],
] as const)(
  'a window of %o with the ratio %d (hand-off: %s) has the screen at %o',
  (size, ratio, handoff, bounds) => {
    expect(viewerBounds(size, ratio, handoff)).toEqual(bounds)
  },
)
