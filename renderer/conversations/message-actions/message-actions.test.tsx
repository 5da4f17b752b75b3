/*
 * Drives the actions of a message with real clicks, keys and touches, and checks what they do to
 * the message and what reaches the service. A small article stands in for the transcript: it keeps
 * its message in a store, and each update from the actions is written there and rendered again.
 * Answers of the service can be held back, which makes the time between a choice and its
 * confirmation observable. Tests that depend on a hold or a delay stop the clock first.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useStore } from 'zustand'
import { createStore, type StoreApi } from 'zustand/vanilla'
import '#renderer/styles/layers.css'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone, touch } from '#renderer/phone.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import type { MessageActionsProps } from './message-actions.tsx'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let botId = ''
let saved: ChatMessage
let MessageActions: (props: MessageActionsProps) => React.ReactNode

// Signs in before the component is imported, then takes a real message of the account, because
// reactions are sent to the service under its id and that of its bot.
beforeAll(async () => {
  ;({ service } = await signInPage({ account: 'lively' }))
  const { account } = await import('#renderer/data/account.ts')
  const { api } = account()
  const [bot] = await api<Bot[]>('/bots')
  botId = bot?.id ?? ''
  const { messages } = await api<ChatPage>(`/bots/${botId}/messages?page=true`)
  const last = messages.findLast(({ role, kind }) => role === 'assistant' && kind === 'text')
  if (!last) throw new Error('The lively account has no message to react to')
  saved = last
  ;({ MessageActions } = await import('./message-actions.tsx'))
})

// Menu and toolbar are measured against the window, so every test starts from the same size.
beforeEach(async () => {
  await page.viewport(1000, 700)
})

type Shown = StoreApi<{ message: ChatMessage }>

/**
 * The user's message is pushed to the right edge, which the tests of the menu's place and of
 * drawing to the left build on.
 */
function Message({ shown, ...rest }: { shown: Shown } & Pick<MessageActionsProps, 'onReply' | 'onError'>) {
  const { message } = useStore(shown)
  const side = message.role === 'user' ? { marginLeft: 'auto' } : {}
  return (
    <article className={`message ${message.role}`} style={{ position: 'relative', width: 200, ...side }}>
      <div className="bubble" style={{ height: 60 }}>
        Words
      </div>
      <div className="attachment-card">
        <button type="button" className="open">
          Picture
        </button>
      </div>
      <MessageActions
        {...rest}
        message={message}
        botId={botId}
        onUpdate={(next) => shown.setState({ message: next })}
      />
    </article>
  )
}

/** A message in a conversation that keeps what it is told. */
function showMessage(details: Partial<ChatMessage> = {}) {
  const store = createStore(() => ({ message: { ...saved, ...details } }))
  const spies = { onReply: vi.fn(), onError: vi.fn() }
  const { place } = mount(<Message shown={store} {...spies} />)
  const bubble = place.querySelector('.bubble') as HTMLElement
  return {
    ...spies,
    bubble,
    data: () => store.getState().message.data,
    // Merges into the current data, as a change from elsewhere would, and leaves an unconfirmed
    // reaction in place.
    change: (data: ChatMessage['data']) =>
      store.setState(({ message }) => ({ message: { ...message, data: { ...message.data, ...data } } })),
  }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const reaction = 'PATCH /bots/:bot/messages/:message/reaction'
/**
 * A null in the result is a reaction that was taken away.
 */
const sentReactions = async () =>
  (await service.requests())
    .filter(({ path }) => path.endsWith('/reaction'))
    .map(({ body }) => (body as { emoji: string | null }).emoji)

test('a reaction shows at once, one is sent at a time, and choosing it again takes it away', async () => {
  const { data } = showMessage({ data: {} })
  // Without an answer to the first request, what shows below can only be the choice itself, not
  // its confirmation.
  await service.next(reaction, { hold: true })
  await userEvent.click(button('Add reaction'))
  // Home leads back to the start wherever ArrowLeft has gone, so two steps to the right end on ❤️.
  await userEvent.keyboard('{ArrowLeft}{Home}{ArrowRight}{ArrowRight}{Enter}')
  expect(data().reaction).toBe('❤️')
  expect(document.activeElement).toBe(button('Add reaction').element())

  await userEvent.click(button('Add reaction'))
  // While the first request is under way no other reaction can be chosen, so two can't overtake
  // each other.
  await expect.element(button('React with 👍')).toBeDisabled()
  await service.release()
  await userEvent.click(button('React with ❤️'))
  await expect.poll(sentReactions).toEqual(['❤️', null])
  await expect.poll(() => data().reaction).toBe(null)
})

test('reactions that close because the page scrolls give the focus back', async () => {
  showMessage()
  await userEvent.click(button('Add reaction'))
  await expect.element(button('React with 👍')).toHaveFocus()
  // The bare event is enough; nothing has to move.
  document.dispatchEvent(new Event('scroll'))
  await expect.element(button('React with 👍')).not.toBeInTheDocument()
  await expect.element(button('Add reaction')).toHaveFocus()
})

test('a refused reaction is taken back without undoing what else happened to the message', async () => {
  const { data, change, onError } = showMessage({ data: { reaction: '👍' } })
  await service.next(reaction, { hold: true, status: 422, body: { detail: 'No reactions here' } })
  await userEvent.click(button('Add reaction'))
  await userEvent.click(button('React with 🎉'))
  expect(data().reaction).toBe('🎉')
  // Arrives between the choice and its refusal. Putting back the whole earlier message would lose
  // this 👀; only the reaction may return from 🎉 to 👍.
  change({ bot_reaction: { emoji: '👀' } })
  await service.release()
  await expect.poll(() => onError.mock.calls.length).toBe(1)
  expect(data()).toEqual({ reaction: '👍', bot_reaction: { emoji: '👀' } })
})

test('a right click opens reactions and commands inside the window; any emoji can be found', async () => {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
  const content = 'Ask **[Nora](bot:nora)**, see\n[the plan](https://example.com)'
  const { bubble, data } = showMessage({ data: {}, role: 'user', content })
  // The click is 10px from the right side of a 200px wide bubble at the window's edge, where a
  // menu would not fit; it has to move in and keep 8px free.
  await userEvent.click(bubble, { button: 'right', position: { x: 190, y: 20 } })
  const menu = page.getByRole('dialog', { name: 'Message options' })
  await expect.element(menu).toBeVisible()
  expect(menu.element().getBoundingClientRect().right).toBe(innerWidth - 8)
  // With the clock stopped, no timer can take the word Copied away before it is looked for.
  stopTimers()
  await userEvent.click(button('Copy'))
  const [copied] = write.mock.lastCall?.[0] ?? []
  const read = async (type: string) => (await copied?.getType(type))?.text()
  // The plain text stays markdown. In the HTML the bot link, which leads nowhere outside the app,
  // is reduced to its name, while the web link and the line break are kept.
  expect(await read('text/plain')).toBe(content)
  expect(await read('text/html')).toBe(
    '<p>Ask <strong>Nora</strong>, see<br>\n<a href="https://example.com">the plan</a></p>',
  )
  await expect.element(button('Copied')).toBeInTheDocument()
  vi.useRealTimers()

  await userEvent.click(bubble, { button: 'right' })
  await userEvent.click(button('More emoji'))
  // Typed with a capital and an underscore, the name must still be found; Enter then chooses
  // without a click.
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search emoji' }), 'Flag_japan')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => data().reaction).toBe('🇯🇵')
  await expect.element(menu).not.toBeInTheDocument()
})

test('the toolbar goes with the pointer along a long message, and stays beside one that folds up', () => {
  const { bubble } = showMessage()
  const toolbar = page.getByRole('toolbar').element()
  const heightOf = () => toolbar.getBoundingClientRect().bottom - bubble.getBoundingClientRect().top
  bubble.style.height = '500px'
  // The pointer is 450px below the top of a bubble that is now 500px high, so the toolbar's lower
  // edge has to be beyond that.
  const clientY = bubble.getBoundingClientRect().top + 450
  bubble.dispatchEvent(new PointerEvent('pointermove', { clientY, bubbles: true }))
  expect(heightOf()).toBeGreaterThan(450)
  // No pointer event follows and nothing is awaited, so layout alone must keep the toolbar from
  // staying at the old 450px.
  bubble.style.height = '10px'
  expect(heightOf()).toBeLessThan(100)
})

test('on a phone a held message stands out with its menu until the page behind it is pressed', async () => {
  await showPhone()
  const { bubble, onReply } = showMessage()
  const { left, top } = bubble.getBoundingClientRect()
  stopTimers()
  // The finger slides 11px down before the 450ms pass, which makes it a scroll and not a hold, so
  // no menu may open.
  await touch.drag([left + 100, top + 40], [left + 100, top + 51])
  vi.advanceTimersByTime(450)
  vi.useRealTimers()
  await touch.lift()
  const menu = page.getByRole('dialog', { name: 'Message options' })
  await expect.element(menu).not.toBeInTheDocument()

  await touch.press([left + 100, top + 40])
  await expect.element(menu).toBeVisible()
  await touch.lift()
  // Hidden this way the bubble keeps its room, and the transcript doesn't jump while the menu is
  // open.
  expect(getComputedStyle(bubble).visibility).toBe('hidden')
  await userEvent.click(menu.getByRole('button', { name: 'Reply' }))
  expect(onReply).toHaveBeenCalledOnce()
  expect(getComputedStyle(bubble).visibility).toBe('visible')

  await touch.press([left + 100, top + 40])
  await expect.element(menu).toBeVisible()
  await touch.lift()
  await touch.press([200, 800])
  await touch.lift()
  await expect.element(menu).not.toBeInTheDocument()

  // The attachment lies outside the bubble and is a button of its own, yet holding it opens the
  // same menu.
  const picture = button('Picture').element().getBoundingClientRect()
  await touch.press([picture.left + 5, picture.top + 5])
  await expect.element(menu).toBeVisible()
  await touch.lift()
})

// The bot's messages are drawn to the right and the user's to the left. A reply needs more than
// 47px and is certain at 49px; the wrong direction doesn't count, however far.
test.each([
  ['assistant', 49, 1],
  ['assistant', 47, 0],
  ['assistant', -60, 0],
  ['user', -60, 1],
] as const)(
  'a finger that draws the %s’s message by %i px replies %i times',
  async (role, travel, replies) => {
    await showPhone()
    const { bubble, onReply } = showMessage({ role })
    const { left, top } = bubble.getBoundingClientRect()
    const start: [number, number] = [left + 100, top + 40]
    // A stopped clock keeps a slow drag from turning into a hold.
    stopTimers()
    // The 4px downwards are the drift of a real finger and must not spoil the gesture.
    await touch.drag(start, [start[0] + travel, start[1] + 4])
    await touch.lift()
    expect(onReply).toHaveBeenCalledTimes(replies)
    // Whether it replied or not, the message has to return to its place, with the offset removed
    // and not just set to zero.
    await expect.poll(() => bubble.closest('article')?.style.getPropertyValue('--swipe-offset')).toBe('')
  },
)
