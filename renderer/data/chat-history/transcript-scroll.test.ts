import { expect, onTestFinished, test } from 'vitest'
import { createTranscriptScroll } from './transcript-scroll.ts'

/** 1000 pixels of messages, below what only screen readers are told. */
function showTranscript(options: Partial<Parameters<typeof createTranscriptScroll>[0]> = {}) {
  const view = document.body.appendChild(document.createElement('div'))
  view.style = 'height: 100px; overflow: auto'
  view.append(document.createElement('div'))
  const content = view.appendChild(document.createElement('div'))
  content.style.height = '1000px'
  const transcript = createTranscriptScroll({ follows: true, nearTop() {}, ...options })
  const detach = transcript.scroll(view)
  onTestFinished(() => {
    detach?.()
    view.remove()
  })
  view.onscroll = transcript.onScroll
  return { view, content, transcript, detach }
}

test('stays at the bottom while pictures and cards take their room', async () => {
  const { view, content } = showTranscript()
  expect(view.scrollTop).toBe(900)
  // By then the sizes are known that it has at first.
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  content.style.height = '1300px'
  await expect.poll(() => view.scrollTop).toBe(1200)
})

test('stays there also when the composer shrinks just before a picture comes', async () => {
  const { view, content } = showTranscript()
  content.style.paddingBottom = '50px'
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  view.scrollTop = view.scrollHeight
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  content.style.paddingBottom = '0'
  // Once that is drawn, and before the browser tells that its end has moved up.
  await new Promise((resolve) => setTimeout(resolve))
  content.style.height = '1300px'
  await expect.poll(() => view.scrollTop).toBe(1200)
})

test('goes to the bottom also while older messages are about to appear', async () => {
  const { view, content, transcript } = showTranscript()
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

test('stands where its reader left it for another place', async () => {
  const { view, transcript } = showTranscript()
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  view.scrollTop = 400
  await expect.poll(() => transcript.atBottom.current).toBe(false)
  const again = view.cloneNode(true) as HTMLElement
  const messages = again.lastElementChild as HTMLElement
  // The newest messages come first.
  messages.style.height = '300px'
  view.replaceWith(again)
  onTestFinished(() => again.remove())
  again.onscroll = transcript.onScroll
  transcript.scroll(again)
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  messages.style.height = '1000px'
  await expect.poll(() => again.scrollTop).toBe(400)
})

test('a phone’s keyboard pushes up what its user reads, and lets it down again', async () => {
  const { view, transcript } = showTranscript()
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  view.scrollTop = 700
  await expect.poll(() => transcript.atBottom.current).toBe(false)
  view.style.height = '40px'
  await expect.poll(() => view.scrollTop).toBe(760)
  // The browser itself moves what would else end above the view's lower edge.
  view.style.height = '400px'
  // Still for the move before
  view.dispatchEvent(new Event('scroll'))
  await expect.poll(() => view.scrollTop).toBe(400)
})

test('tells where it was left, for the one that takes its place when its reader comes back', async () => {
  let kept: number | undefined
  const keepPlace = (distance: number) => {
    kept = distance
  }
  const first = showTranscript({ keepPlace })
  first.view.scrollTop = 400
  await expect.poll(() => first.transcript.atBottom.current).toBe(false)
  first.detach?.()
  expect(kept).toBe(500)
  expect(showTranscript({ start: kept }).view.scrollTop).toBe(400)
  const other = showTranscript({ keepPlace })
  expect(kept).toBe(0)
  other.detach?.()
  expect(kept).toBe(0)
})
