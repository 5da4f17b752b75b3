import { expect, onTestFinished, test } from 'vitest'
import { createTranscriptScroll } from './transcript-scroll.ts'

test('goes to the bottom also while older messages are about to appear', async () => {
  const view = document.body.appendChild(document.createElement('div'))
  view.style = 'height: 100px; overflow: auto'
  const content = view.appendChild(document.createElement('div'))
  content.style.height = '1000px'
  const transcript = createTranscriptScroll({ follows: true, nearTop() {} })
  const detach = transcript.scroll(view)
  onTestFinished(() => {
    detach?.()
    view.remove()
  })
  view.onscroll = transcript.onScroll
  view.scrollTop = 50
  await expect.poll(() => transcript.store.getState().showScrollToBottom).toBe(true)

  const shown: boolean[] = []
  transcript.store.subscribe(({ showScrollToBottom }) => shown.push(showScrollToBottom))
  transcript.holdPosition()
  transcript.scrollToBottom(true)
  content.style.height = '2000px'
  transcript.settle()
  await expect.poll(() => view.scrollTop).toBe(1900)
  await new Promise(requestAnimationFrame)
  expect(shown).toEqual([false])
})
