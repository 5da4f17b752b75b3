/// <reference types="@vitest/browser-playwright" />
import { onTestFinished } from 'vitest'
import { cdp, page } from 'vitest/browser'

/** The page as a phone's browser shows it. */
export async function showPhone() {
  document.documentElement.classList.add('web-app')
  await page.viewport(390, 844)
}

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
  /** One finger, in steps as small as a real one's. */
  async drag(from: [x: number, y: number], to: [x: number, y: number]) {
    const steps = [0.25, 0.5, 0.75, 1].map((part): [number, number] => [
      from[0] + (to[0] - from[0]) * part,
      from[1] + (to[1] - from[1]) * part,
    ])
    // Sent together: on a busy computer the finger would else rest long enough to be holding.
    await Promise.all([touch.press(from), ...steps.map((step) => touch.move(step))])
  },
}

async function dispatch(type: 'touchStart' | 'touchMove' | 'touchEnd', fingers: [x: number, y: number][]) {
  // Tests run in a frame, the browser counts from its window.
  const frame = window.frameElement?.getBoundingClientRect()
  const touchPoints = fingers.map(([x, y], id) => ({ x: x + (frame?.x ?? 0), y: y + (frame?.y ?? 0), id }))
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints })
}
