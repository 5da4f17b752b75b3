import { expect, onTestFinished, test, vi } from 'vitest'
import { createTranscriptScroll, type ReadingPlace } from './transcript-scroll.ts'

/** 1000 pixels of messages, below what only screen readers are told. */
function showTranscript({
  rows = [],
  ...options
}: Partial<Parameters<typeof createTranscriptScroll>[0]> & { rows?: string[] } = {}) {
  const view = document.body.appendChild(document.createElement('div'))
  view.style = 'height: 100px; overflow: auto'
  view.append(document.createElement('div'))
  const content = view.appendChild(document.createElement('div'))
  content.style.height = '1000px'
  content.innerHTML = rows.join('')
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

test('asks for newer messages also where there is nothing to scroll', () => {
  const nearBottom = vi.fn()
  const { content, transcript } = showTranscript({ follows: false, nearBottom })
  expect(nearBottom).not.toHaveBeenCalled()
  content.style.height = '50px'
  transcript.settle()
  expect(nearBottom).toHaveBeenCalledOnce()
})

test('stays with the message whose menu is open, and goes on once that is closed', async () => {
  const { view, content, transcript } = showTranscript()
  const opener = content.appendChild(document.createElement('button'))
  opener.ariaHasPopup = 'dialog'
  opener.ariaExpanded = 'true'
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  content.style.height = '1300px'
  transcript.settle()
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  expect(view.scrollTop).toBe(900)
  opener.ariaExpanded = 'false'
  content.style.height = '1400px'
  await expect.poll(() => view.scrollTop).toBe(1300)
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

test('stands at the message where its reader left it, whatever room those around it take by then', async () => {
  let kept: ReadingPlace | undefined
  const keeping = {
    takePlace: () => kept,
    keepPlace(place?: ReadingPlace) {
      kept = place
    },
  }
  const rows = (height: number) =>
    Array.from(
      { length: 10 },
      (_, row) => `<p id="message-${row}" style="margin: 0; height: ${height}px"></p>`,
    )
  const first = showTranscript(keeping)
  first.content.innerHTML = rows(100).join('')
  first.view.scrollTop = 430
  await expect.poll(() => first.transcript.atBottom.current).toBe(false)
  first.detach?.()
  expect(kept).toEqual({ message: 'message-4', top: -30 })

  const { view, content, transcript, detach } = showTranscript({ ...keeping, rows: rows(50) })
  expect(view.scrollTop).toBe(230)
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
  content.style.height = 'auto'
  content.innerHTML = rows(200).join('')
  await expect.poll(() => view.scrollTop).toBe(830)
  transcript.scrollToBottom()
  detach?.()
  expect(kept).toBeUndefined()

  kept = { message: 'message-gone', top: 0 }
  expect(showTranscript(keeping).view.scrollTop).toBe(900)
})

test('finds the message also among others that the browser has not drawn yet', async () => {
  const row = (id: string) => `<p id="message-${id}" style="margin: 0; height: 900px"></p>`
  const block = (name: string) => `
    <div style="content-visibility: auto; contain-intrinsic-size: auto 50px">
      ${['1', '2', '3', '4', '5'].map((number) => row(name + number)).join('')}
    </div>`
  const place = { message: 'message-b5', top: -100 }
  const { view, content } = showTranscript({ rows: ['a', 'b', 'c', 'd'].map(block), takePlace: () => place })
  content.style.height = 'auto'
  for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame)
  const message = document.getElementById(place.message) as HTMLElement
  expect(message.checkVisibility({ contentVisibilityAuto: true })).toBe(true)
  expect(message.getBoundingClientRect().top - view.getBoundingClientRect().top).toBe(-100)
})
