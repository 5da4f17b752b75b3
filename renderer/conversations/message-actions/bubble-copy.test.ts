/*
 * Measures a bubble and its copy in a real page, since only layout shows whether their lines are
 * equally high.
 */
import { expect, onTestFinished, test } from 'vitest'
import { copyBubble } from './bubble-copy.ts'

test('a copied bubble is as high as its message, also with small text in it', () => {
  const transcript = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => transcript.remove())
  transcript.style.cssText = 'width: 300px; font: 16px/1.6 sans-serif'
  // The small line is 10 × 1.6 = 16px high; an inherited 25.6px would stretch the copy.
  transcript.innerHTML =
    '<div class="message"><div><p>Lea</p><p style="font-size: 10px">Five languages</p></div></div>'
  const bubble = transcript.querySelector<HTMLElement>('.message > div')
  if (!bubble) throw new Error('No bubble')
  const copy = document.body.appendChild(copyBubble(bubble))
  onTestFinished(() => copy.remove())
  copy.style.width = '300px'
  expect(copy.offsetHeight).toBe(bubble.offsetHeight)
})
