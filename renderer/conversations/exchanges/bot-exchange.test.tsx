/*
 * Runs the exchange view in a real browser against a service whose answers are set one by one.
 * Each test queues the next page before the step that asks for it, then looks at the rendered
 * entries, the scroll position or the requests. The order matters: an answer has to be ready when
 * the view opens, loads earlier messages or refreshes after an event.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ExchangeMessage, ExchangePage } from '#common/records/exchange-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import '#renderer/styles/layers.css'

const { service } = await signInPage()
/**
 * These are imported only once the page is signed in, so that their modules do not load before
 * that.
 */
const { publishEvent } = await import('#renderer/data/events/event-bus.ts')
const { BotExchange } = await import('./bot-exchange.tsx')

const onOpen = vi.fn()
const onClose = vi.fn()

/**
 * Odd numbers are from Ann, even ones from Bea. The number is also the second, and `Date.UTC`
 * carries it over: 90 becomes 12:01:30, so times rise with the numbers.
 */
const say = (number: number, content = `Message ${number}`): ExchangeMessage => ({
  id: String(number),
  created_at: new Date(Date.UTC(2026, 0, 5, 12, 0, number)).toISOString(),
  from_bot: number % 2 ? 'ann' : 'bea',
  sender_name: number % 2 ? 'Ann' : 'Bea',
  sender_color: '#a68bfa',
  session_kind: 'main',
  content,
})
/**
 * Both ends are included: 30 to 50 makes 21 messages.
 */
const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => say(from + index))
const nextPage = (body: ExchangePage) => service.next('GET /bots/:bot/exchanges/:peer', { body })
const view = () => document.querySelector('.messages') as HTMLElement
const shown = () =>
  [...document.querySelectorAll('.exchange-entry .body')].map(({ textContent }) => textContent?.trim())
/**
 * Where a message stands in the window, to tell whether the view has moved.
 */
const top = (text: string) => page.getByText(text, { exact: true }).element().getBoundingClientRect().top

beforeEach(async () => {
  onClose.mockReset()
  await page.viewport(900, 500)
})

function show() {
  mount(
    <div style={{ display: 'flex', height: 400 }}>
      <BotExchange
        bots={[]}
        botId="ann"
        peer={{ id: 'bea', name: 'Bea', color: '#a68bfa', session_id: 's 1' }}
        onOpen={onOpen}
        onClose={onClose}
      />
    </div>,
  )
}

test('follows the newest message, holds its place for earlier ones, and never hides a gap', async () => {
  await nextPage({ messages: range(30, 50), older_cursor: '30' })
  show()
  await expect.element(page.getByText('Message 50')).toBeInViewport()

  // Message 30 comes a second time. It has to be dropped: 21 and 21 make 41, not 42.
  await nextPage({ messages: range(10, 30), older_cursor: null })
  view().scrollTop = 0
  const place = top('Message 30')
  await userEvent.click(page.getByRole('button', { name: 'Earlier messages' }))
  await expect.poll(() => shown().length).toBe(41)
  // Twenty messages now stand above it, yet it has to stay in place, give or take a rounding.
  expect(Math.abs(top('Message 30') - place)).toBeLessThan(2)
  // The space in the session's id may be encoded either way.
  expect((await service.requests()).at(-1)?.path).toMatch(
    /\/exchanges\/bea\?before=30&session_id=s(\+|%20)1$/,
  )

  const seen = top('Message 30')
  // It shares message 50 with the list, so the list is kept: 50 is replaced, 51 is added and 41
  // become 42. The view is not at the bottom and must not move.
  await nextPage({ messages: [say(50, 'Message 50, edited'), say(51)], older_cursor: '50' })
  publishEvent(null)
  await expect.poll(() => shown().slice(-2)).toEqual(['Message 50, edited', 'Message 51'])
  expect(shown()).toHaveLength(42)
  expect(top('Message 30')).toBe(seen)

  // None of these is known, so there may be a gap after 51. The list begins anew at 80, and its
  // cursor brings back the button for earlier messages.
  await nextPage({ messages: range(80, 90), older_cursor: '80' })
  publishEvent(null)
  await expect.poll(() => shown()[0]).toBe('Message 80')
  await expect.element(page.getByRole('button', { name: 'Earlier messages' })).toBeVisible()
})

test('tells of a failure until another try succeeds', async () => {
  await service.next('GET /bots/:bot/exchanges/:peer', { status: 500, body: { detail: 'Out of order' } })
  show()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Out of order')
  // Queued before the click, because the click sends the request at once.
  await nextPage({ messages: [], older_cursor: null })
  await userEvent.click(page.getByRole('button', { name: 'Try again' }))
  await expect.element(page.getByText('Waiting for the exchange…')).toBeVisible()
  expect(document.querySelector('[role="alert"]')).toBeNull()
})

test('links open where they belong; Escape leaves the exchange and nothing else', async () => {
  // Stands for a shortcut of the window. It returns whether the key was already taken when the
  // event got there.
  const shortcut = vi.fn(({ defaultPrevented }: Event) => defaultPrevented)
  window.addEventListener('keydown', shortcut)
  onTestFinished(() => window.removeEventListener('keydown', shortcut))
  await nextPage({
    messages: [say(1, '[Plan](meeting:m1) [Run](javascript:alert(1)) [Site](https://example.com/)')],
    older_cursor: null,
  })
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  show()
  // The arrow keys scroll at once.
  await expect.poll(() => document.activeElement?.className).toBe('messages')
  await userEvent.click(page.getByText('Plan'))
  expect(onOpen).toHaveBeenCalledWith(expect.objectContaining({ kind: 'meeting', id: 'm1', title: 'Plan' }))
  await userEvent.click(page.getByText('Run'))
  // The Markdown's URL check empties a `javascript:` address, so the link has nothing to open.
  expect(open).not.toHaveBeenCalled()
  await userEvent.click(page.getByText('Site'))
  expect(open).toHaveBeenCalledWith('https://example.com/', '_blank', expect.anything())
  open.mockRestore()
  await userEvent.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
  // The exchange listens on the document, which the event reaches before the window, so the key is
  // already marked as used.
  expect(shortcut).toHaveReturnedWith(true)
})
