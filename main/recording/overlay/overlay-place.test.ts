/*
 * Checks to the pixel where `place` puts the overlay on a single screen whose usable area starts
 * at y 25. `putBar` makes one overlay place and shares it between `at`, `barAt` and `drag`, so
 * each call builds on the ones before it and their order matters.
 */
import { expect, test } from 'vitest'
import { createOverlayPlace } from './overlay-place.ts'

const screen = { x: 0, y: 25, width: 1440, height: 875 }
const bar = {
  deadline: null,
  endPrompt: false,
  notesGenerating: false,
  permissionRequired: false,
  error: '',
  phase: 'recording',
} as const
const countdown = { ...bar, deadline: 6_000 }

/** An overlay that shows a folded bar, moved by its user to this place. */
function putBar(x: number, y: number) {
  const { place, move, opens } = createOverlayPlace()
  const needs = { isExpanded: false, chatHeight: 0, cardWidth: 162 }
  const at = (change: Partial<typeof needs> = {}, state: Parameters<typeof place>[0] = bar) => {
    const { x, y, width, height } = place(state, { ...needs, ...change }, screen, true)
    return [x, y, width, height]
  }
  // The first placing has to come before the move: it begins anew in the middle of the lower edge,
  // and would otherwise discard the user's place.
  place(bar, needs, screen, false)
  move({ x, y, width: 178, height: 56 }, needs)
  /** Where the bar is drawn in its window. */
  const barAt = (change: Partial<typeof needs> = {}) => {
    const [x = 0, , width = 0] = at(change)
    // 178 is the folded bar with its margins, 162 + 16. If the window opens to the left, the bar
    // sits at its right end.
    return opens().left ? x + width - 178 : x
  }
  const drag = (x: number, change: Partial<typeof needs>) => {
    const [, y = 0, width = 0, height = 0] = at(change)
    move({ x, y, width, height }, { ...needs, ...change })
  }
  return { at, barAt, drag }
}

test('a card asks in the upper right corner; the bar stands in the middle of the lower edge', () => {
  const { at } = putBar(100, 700)
  expect(at({}, countdown)).toEqual([1046, 43, 376, 140])
  expect(at({ isExpanded: true }, countdown)).toEqual([1046, 43, 376, 330])
  // It still has the width of what it told last.
  expect(at({ cardWidth: 340 })).toEqual([631, 820, 356, 56])
  expect(at()).toEqual([631, 820, 178, 56])
})

// Each row holds the place of the folded bar, then the window with a wider bar, a menu and a chat.
// At y 800 the menu opens upwards: 800 + 56 - 355 = 501. In the corner 1262 + 388 passes 1440, so
// the right edge stays and the wider bar begins at 1440 - 244 = 1196.
test.each([
  ['below', [300, 800], [300, 800, 244, 56], [300, 501, 308, 355], [300, 550, 388, 306]],
  ['at the top', [300, 25], [300, 25, 244, 56], [300, 25, 308, 355], [300, 25, 388, 306]],
  [
    'in the lower right corner',
    [1262, 844],
    [1196, 844, 244, 56],
    [1132, 545, 308, 355],
    [1052, 594, 388, 306],
  ],
])(
  'a bar %s stays where it is when it unfolds, or opens a menu or its chat',
  (_, [x = 0, y = 0], ...places) => {
    const { at } = putBar(x, y)
    const folded = [x, y, 178, 56]
    const changes = [{ cardWidth: 228 }, { isExpanded: true }, { chatHeight: 250 }]
    for (const [i, change] of changes.entries()) {
      expect(at(change)).toEqual(places[i])
      expect(at()).toEqual(folded)
    }
  },
)

test('a bar that was dragged from the edge to the middle with its chat stays there when that closes', () => {
  const { barAt, drag } = putBar(1262, 800)
  expect(barAt()).toBe(1262)
  // The window spans 400 to 788 and still opens to the left, so the folded bar begins at 788 - 178
  // = 610. From there the chat has room on the right, and the side changes without moving the bar.
  drag(400, { chatHeight: 250, cardWidth: 228 })
  expect([barAt({ chatHeight: 250 }), barAt(), barAt({ chatHeight: 250 })]).toEqual([610, 610, 610])
})

test('a screen without room pushes the bar aside only for as long as that lasts', () => {
  const { at } = putBar(300, 500)
  expect(at({ chatHeight: 600 })).toEqual([300, 25, 388, 656])
  expect(at({ chatHeight: 1_000 })).toEqual([300, 25, 388, 875])
  expect(at()).toEqual([300, 500, 178, 56])
})
