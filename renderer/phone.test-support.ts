/// <reference types="@vitest/browser-playwright" />
import { onTestFinished } from 'vitest'
import { cdp } from 'vitest/browser'

/** The system asks for reduced motion until the test ends. */
export async function preferReducedMotion() {
  onTestFinished(async () => void (await cdp().send('Emulation.setEmulatedMedia', { features: [] })))
  await cdp().send('Emulation.setEmulatedMedia', {
    features: [{ name: 'prefers-reduced-motion', value: 'reduce' }],
  })
}

/** Real fingers on the screen; places count from the page's top left corner. */
export const touch = {
  press: (...fingers: [x: number, y: number][]) => dispatch('touchStart', fingers),
  move: (...fingers: [x: number, y: number][]) => dispatch('touchMove', fingers),
  lift: () => dispatch('touchEnd', []),
}

async function dispatch(type: 'touchStart' | 'touchMove' | 'touchEnd', fingers: [x: number, y: number][]) {
  // Tests run in a frame, the browser counts from its window.
  const frame = window.frameElement?.getBoundingClientRect()
  const touchPoints = fingers.map(([x, y], id) => ({ x: x + (frame?.x ?? 0), y: y + (frame?.y ?? 0), id }))
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints })
}
