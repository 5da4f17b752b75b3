/*
 * Checks in a browser where `placeBeside` puts a box, and how `followKeyboard` has it put there
 * again. Each test makes one fixed box of known size and compares its measured edges. The box
 * keeps its inline styles between placements, and the later tests turn on that: the side it took
 * and its `--room` count in the next one.
 */
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { followKeyboard, placeBeside } from './place-beside.ts'

// Room is counted from this size: with the default margin of 16 it ends at 700 - 16 = 684.
beforeAll(() => page.viewport(1000, 700))

function panel(width: number, height: number) {
  document.body.innerHTML = `<i style="position: fixed; width: ${width}px; height: ${height}px">`
  return document.body.firstElementChild as HTMLElement
}

// The box is 200 by 100. Above an anchor at 600 it ends 6 higher, at 594, so its top is 494.
// Centred on 500 to 540 it starts at (1040 - 200) / 2 = 420.
test.each([
  ['below', [100, 100, 40, 20], {}, [100, 126]],
  ['above where below has no room', [100, 600, 40, 20], {}, [100, 494]],
  ['above if wished', [100, 500, 40, 20], { side: 'above' }, [100, 394]],
  ['below where above has no room', [100, 50, 40, 20], { side: 'above' }, [100, 76]],
  ['in the middle', [500, 100, 40, 20], { align: 'center' }, [420, 126]],
  ['in line with the end', [500, 100, 40, 20], { align: 'end' }, [340, 126]],
  ['inside the right edge', [950, 100, 40, 20], {}, [784, 126]],
  ['inside the left edge', [0, 100, 40, 20], { align: 'end', margin: 8 }, [8, 126]],
  ['at a point', [300, 300, 0, 0], { distance: 0 }, [300, 300]],
] as const)('stands %s', (_, anchor, wishes, [left, top]) => {
  const floating = panel(200, 100)
  placeBeside(floating, new DOMRect(...anchor), wishes)
  expect(floating.getBoundingClientRect()).toMatchObject({ left, top })
})

// Below there are 684 - 426 = 258 and above 394 - 16 = 378, so a height of 300 goes above. At 660
// neither side has room: it ends at 16 + 660 = 676, over the anchor.
test('keeps its side when it shrinks, and the window when it is too high for either side', () => {
  const floating = panel(200, 300)
  const anchor = new DOMRect(100, 400, 40, 20)
  placeBeside(floating, anchor)
  expect(floating.getBoundingClientRect().bottom).toBe(394)
  floating.style.height = '50px'
  placeBeside(floating, anchor)
  expect(floating.getBoundingClientRect().bottom).toBe(394)
  floating.style.height = '660px'
  placeBeside(floating, anchor)
  expect(floating.getBoundingClientRect()).toMatchObject({ top: 16, bottom: 676 })
})

test('is cut to what a keyboard leaves, and has its room back afterwards', () => {
  const floating = panel(200, 400)
  floating.style.maxHeight = 'var(--room)'
  const listening = new AbortController()
  followKeyboard(floating, () => placeBeside(floating, new DOMRect(100, 150, 40, 20)), listening.signal)
  const see = (offsetTop: number, height: number) => {
    // Own properties hide the viewport's real values until they are deleted.
    Object.defineProperties(visualViewport, {
      offsetTop: { configurable: true, value: offsetTop },
      height: { configurable: true, value: height },
    })
    visualViewport?.dispatchEvent(new Event('resize'))
    return floating.getBoundingClientRect()
  }
  onTestFinished(() => {
    listening.abort()
    for (const name of ['offsetTop', 'height']) Reflect.deleteProperty(visualViewport ?? {}, name)
  })
  expect(see(0, 700)).toMatchObject({ top: 176, bottom: 576 })
  // Above has 144 - 16 = 128 and below only 284 - 176 = 108, so it changes sides.
  expect(see(0, 300)).toMatchObject({ top: 16, bottom: 144 })
  expect(see(0, 700)).toMatchObject({ top: 176, bottom: 576 })
  // The keyboard has moved the anchor out of view.
  expect(see(200, 300)).toMatchObject({ top: 216, bottom: 484 })
})

test('stays where it is when more comes into it than there is room for', () => {
  const floating = panel(200, 100)
  floating.style.maxHeight = 'var(--room)'
  const anchor = new DOMRect(100, 400, 40, 20)
  placeBeside(floating, anchor)
  floating.style.height = '400px'
  // Cut to the 258 below, it still counts as fitting there, though above has 378.
  placeBeside(floating, anchor)
  expect(floating.getBoundingClientRect()).toMatchObject({ top: 426, bottom: 684 })
})
