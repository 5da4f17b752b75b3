/*
 * Runs the phone's browser screen and its session together on fake timers, with a stub account and
 * stub frames instead of real documents. `start` mounts both and waits for the first connection. A
 * test then calls `open` to set a frame, speaks for its document with `say`, and reads what
 * reached it with `heard`, which also empties the list. When a new document arrives the screen
 * drops the old frame, so `open` has to be called again before anything is heard.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createBrowserScreen } from './browser-screen.ts'
import { createBrowserSession } from './browser-session.ts'
import { createBrowserStep } from './finish-browser-step.ts'
import { textEdit } from './text-edit.ts'

/**
 * These have to equal the paths the session builds, with the query in the same order, as the stub
 * finds answers and counts by them.
 */
const watch = 'POST /bots/otto/computer/connect?observe=true&viewer=embed'
const control = 'POST /computer/viewer?bot_id=otto&observe=true&activate=true&embed=true'

// Vitest runs the returned function after each test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

async function start() {
  const { account, answers, countOf } = startAccount()
  answers[watch] = { html: '<p>first</p>', generation: 'first' }
  // The session asks for this only when taking control yields another generation than the one on
  // screen. `take` below says 'first', so by default the document stays.
  answers[control] = { html: '<p>second</p>', generation: 'second' }
  const taking = {
    store: createStore(() => ({})),
    isTaken: () => true,
    take: vi.fn(async () => 'first'),
    release: vi.fn(async () => {}),
  }
  const onFinish = vi.fn(async () => {})
  const session = createBrowserSession({ bot: 'otto', api: account.api, control: taking, onFinish })
  let clipboard = 'copied'
  const screen = createBrowserScreen(session, async () => clipboard)
  const end = screen.mount()
  // Even with a time of 0 this lets pending promises run on.
  const settle = (time = 0) => vi.advanceTimersByTimeAsync(time)

  /** A document of the service, which notes what it is told. */
  function open() {
    const told: string[] = []
    const frame = {
      postMessage({ browserCommand: command }: { browserCommand: Record<string, unknown> }) {
        // Control is noted as 'true' or 'false', text as it is, and a command without text by its
        // key.
        told.push(command.type === 'interactive' ? String(command.value) : `${command.text ?? command.key}`)
      },
    } as unknown as Window
    screen.setFrame(frame)
    const say = (type: string, message?: string) =>
      screen.receive({ source: frame, data: { browserViewer: true, type, message } })
    const heard = () => told.splice(0)
    return { say, heard }
  }
  // The first document has to arrive before `open`, because its new revision would clear a frame
  // set earlier.
  await settle()
  const copy = (text: string) => {
    clipboard = text
  }
  return { screen, session, answers, countOf, taking, onFinish, settle, open, copy, end }
}

// Backspaces count whole visible characters, not code units. 'hello' and 'help' share 'hel', so
// two go and 'p' is typed; a thumb with a skin tone takes just one.
test.each([
  ['abc', 'abd', 1, 'd'],
  ['hello', 'help', 2, 'p'],
  ['', '🇩🇪', 0, '🇩🇪'],
  ['👍', '', 1, ''],
  // One press deletes it whole, one more would take the letter before it.
  ['cat❤️', 'cat', 1, ''],
  ['👍🏽', '👍🏿', 1, '👍🏿'],
  ['cafe\u0301', 'cafe', 1, ''],
  ['same', 'same', 0, ''],
])('%j becomes %j', (previous, next, backspaces, text) => {
  expect(textEdit(previous, next)).toEqual({ backspaces, text })
})

test('typing waits for control and for the document that has it', async () => {
  const { screen, taking, settle, open } = await start()
  const first = open()
  first.say('ready')
  taking.take.mockResolvedValue('second')
  const taken = screen.take()
  screen.type('pass')
  await settle()
  expect(await taken).toBe(true)
  first.say('ready')
  screen.type('passw')
  // That 'false' came with its first 'ready', before control was taken. The new revision then
  // dropped its frame, so its second 'ready' is ignored and no typing reaches it.
  expect(first.heard()).toEqual(['false'])

  const second = open()
  second.say('ready')
  expect(second.heard()).toEqual(['true', 'passw'])
  screen.type('pasta')
  // 'passw' and 'pasta' share 'pas': two backspaces, then 'ta'.
  expect(second.heard()).toEqual(['65288', '65288', 'ta'])
})

test('what is typed while the connection breaks comes later, in the same order', async () => {
  const { screen, open, copy } = await start()
  const { say, heard } = open()
  say('ready')
  await screen.take()
  screen.type('mirra')
  heard()
  say('loading')
  screen.type('mir')
  screen.type('mira')
  expect(screen.press('Tab')).toBe(true)
  copy('geheim')
  await screen.paste()
  screen.type('mira!')
  // 'loading' is answered with the state of control, which hasn't changed. The typing waits.
  expect(heard()).toEqual(['true'])
  say('ready')
  // From 'mirra' to 'mir' takes two backspaces and 'mira' adds 'a'. Then come the Tab key, the
  // pasted text and the '!', in the order they were entered.
  expect(heard()).toEqual(['true', '65288', '65288', 'a', '65289', 'geheim', '!'])
})

test('what was typed before is never typed again', async () => {
  const { screen, settle, open } = await start()
  const { say, heard } = open()
  say('ready')
  await screen.take()
  screen.type('secret')
  screen.setVisible(false)
  await settle()
  screen.type('secretx')
  screen.setVisible(true)
  heard()
  await screen.take()
  // Hiding the screen gave control back, but the text field still held 'secret'. Only the 'x'
  // added since then is sent.
  expect(heard()).toEqual(['true', 'x'])
})

test('control that comes too late is given back', async () => {
  const { screen, session, taking, settle, open } = await start()
  open().say('ready')
  const late = Promise.withResolvers<string>()
  taking.take.mockReturnValueOnce(late.promise)
  const taken = screen.take()
  screen.setVisible(false)
  late.resolve('first')
  await settle()
  expect(await taken).toBe(false)
  expect(session.store.getState().isControlling).toBe(false)
  // Once for hiding the screen, and once more when control arrived after that.
  expect(taking.release).toHaveBeenCalledTimes(2)
})

test('a lost or silent connection begins anew, after longer and longer pauses', async () => {
  const { countOf, answers, settle, open } = await start()
  const { say } = open()
  say('error', 'Disconnected')
  answers[watch] = new Error('Out of order')
  const tries = async (time: number) => {
    await settle(time)
    return countOf(watch)
  }
  // The pauses double: 1, 2, then 4 seconds. The first connection counts as one try.
  expect(await tries(999)).toBe(1)
  expect(await tries(1)).toBe(2)
  expect(await tries(2_000)).toBe(3)
  answers[watch] = { html: '<p>third</p>', generation: 'third' }
  expect(await tries(4_000)).toBe(4)
  // The new document says nothing.
  expect(await tries(30_000 + 7_999)).toBe(4)
  // A document that stays silent is given up after 30 seconds, and the next pause is 8 seconds, as
  // connecting alone doesn't shorten it.
  expect(await tries(1)).toBe(5)
})

test('a service that hangs is given up', async () => {
  const { session, answers, settle, open } = await start()
  open().say('error')
  answers[watch] = () => new Promise(() => {})
  // One second until the new try, then 150 seconds without an answer.
  await settle(1_000 + 150_000)
  expect(session.store.getState().error).toBe('Browser connection timed out.')
})

test('a request that is answered elsewhere gives the browser back', async () => {
  const { screen, taking, open } = await start()
  open().say('ready')
  await screen.take()
  const handoff = (status: 'pending' | 'done') => [{ id: 'h', data: { status } } as ChatMessage]
  screen.setHandoffs(handoff('pending'))
  expect(taking.release).not.toHaveBeenCalled()
  // The screen remembers the pending request, so the same id coming back as done means it was
  // answered.
  screen.setHandoffs(handoff('done'))
  expect(taking.release).toHaveBeenCalledOnce()
})

test('a bot hears once that the user is done, also when its answer was lost', async () => {
  const { account, countOf } = startAccount()
  const handoff = { id: 'h', data: { status: 'pending' } } as ChatMessage
  const onAnswer = vi.fn(async () => {})
  // The step reads this object anew on each call, so the list replaced below is what the second
  // call sees.
  const conversation = { handoffs: [handoff], onAnswer, onFinish: () => {} }
  const finish = createBrowserStep('otto', account.api, () => conversation)
  onAnswer.mockRejectedValueOnce(new Error('Lost'))
  await expect(finish()).rejects.toThrow('Lost')
  conversation.handoffs = [{ ...handoff, data: { status: 'done' } }]
  await finish()
  expect(onAnswer).toHaveBeenCalledOnce()
  // The first answer had arrived although its reply was lost, so the second call neither repeats
  // it nor sends the general notice.
  expect(countOf('POST /bots/otto/browser-done')).toBe(0)
})

test('long texts aren’t pasted, and the user can always leave', async () => {
  const { screen, session, taking, settle, open, copy } = await start()
  const { say, heard } = open()
  say('ready')
  await screen.take()
  heard()
  // One character over the limit.
  copy('x'.repeat(100_001))
  await screen.paste()
  expect(session.store.getState().error).toBe('Copy a smaller amount of text to paste.')
  copy('short')
  await screen.paste()
  expect(heard()).toEqual(['short'])

  taking.release.mockRejectedValue(new Error('Out of order'))
  expect(await screen.leave()).toBe(false)
  // Control ends on the phone before the service is asked, so it is gone even when that request
  // fails.
  expect(session.store.getState()).toMatchObject({ error: 'Out of order', isControlling: false })
  // A notice covers the page, so it goes by itself.
  await settle(8_000)
  expect(session.store.getState().error).toBe('')
  // Giving back would still fail, but after one failed try `leave` lets the user go without
  // another.
  expect(await screen.leave()).toBe(true)
})
