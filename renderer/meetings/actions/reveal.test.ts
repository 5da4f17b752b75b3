/*
 * Checks in a real layout how far `reveal` scrolls a page that is 400px high, with a composer over
 * its lowest 100px or with a hidden one.
 */
import { expect, onTestFinished, test } from 'vitest'
import { preferReducedMotion } from '#renderer/phone.test-support.ts'
import { reveal } from './reveal.ts'

// The last number is the expected `scrollTop`. A covered row at 340 has 300px of free height: 340
// - (300 - 40) / 2 = 210. Without the composer it is 400px: 500 - (400 - 40) / 2 = 320.
test.each([
  ['leaves a row in its place that can be seen', { row: 100, composer: '' }, 0],
  ['does so where a phone hides the composer', { row: 100, composer: 'display: none' }, 0],
  ['brings one to the middle that the composer covers', { row: 340, composer: '' }, 210],
  ['brings one to the middle that is out of sight', { row: 500, composer: 'display: none' }, 320],
])('%s', async (_, { row, composer }, scrolled) => {
  // With reduced motion `reveal` scrolls instantly, so `scrollTop` is final when it is read right
  // after.
  await preferReducedMotion()
  const place = document.createElement('div')
  place.innerHTML = `
    <div class="column-page" style="position: fixed; inset: 0 0 auto; height: 400px; overflow: auto">
      <div style="height: 1200px"><p style="position: absolute; top: ${row}px; height: 40px; margin: 0"></p></div>
    </div>
    <div class="composer-wrap" style="position: fixed; top: 300px; height: 100px; ${composer}"></div>`
  document.body.append(place)
  onTestFinished(() => place.remove())
  const page = place.querySelector('.column-page') as HTMLElement
  reveal(place.querySelector('p') as HTMLElement)
  expect(page.scrollTop).toBe(scrolled)
})
