/*
 * Runs a browser session against recorded requests and a fake window. start() builds the account,
 * the control and a mounted session, then hands out the spies that the tests compare. Answers are
 * looked up by the request's method and path, and a test changes them to make a step fail. Reading
 * the requests through asked() also empties the list, so each look covers only what came after the
 * one before.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { createBrowserControl } from '#renderer/data/browser-control.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createWebBrowserSession } from './web-browser-session.ts'

/**
 * These strings are both the keys of the answers and the entries in the list of requests, so they
 * must match the session's paths to the letter, query included.
 */
const watch = 'POST /bots/milo/computer/connect?observe=true&viewer=url'
/**
 * Differs from watching by its missing query alone, which lets the two have separate answers.
 */
const take = 'POST /bots/milo/computer/connect'
const attach = 'POST /computer/viewer?bot_id=milo&observe=false&activate=true'
const release = 'POST /computer/disconnect?bot_id=milo'
const done = 'POST /bots/milo/browser-done'
const address = 'https://files.example/computer/open'
/**
 * An Error given as an answer makes its request fail with that message.
 */
const broken = new Error('Out of order')

const handoffOf = (status: 'pending' | 'done') =>
  ({ id: 'a', kind: 'browser_handoff', content: 'Please sign in.', data: { status } }) as ChatMessage

/**
 * A test sets closed by hand to play the user who closes the window; close() is the session's own
 * way, and both end in the same flag.
 */
function createWindow() {
  return {
    closed: false,
    location: { replace: vi.fn() },
    close() {
      this.closed = true
    },
  }
}

function start() {
  const started = startAccount()
  const { account, answers, requests } = started
  // Taking control needs no address; watching and attaching both get the same one. Releasing has
  // no entry here until a test gives it one.
  Object.assign(answers, { [watch]: { url: address }, [attach]: { url: address }, [take]: {} })
  const control = createBrowserControl(account, {
    keep() {},
    forget() {},
    end() {},
    abandoned: async () => [],
  })
  // Every opening gets this same object, as a browser hands back the window that already has the
  // name. The session therefore keeps it instead of closing it.
  const opened = createWindow()
  const open = vi.fn<(name: string) => Window | null>(() => opened as unknown as Window)
  const onFinish = vi.fn(async () => {})
  const session = createWebBrowserSession('milo', {
    api: account.api,
    control,
    windows: { begin() {}, open, end() {} },
    onFinish,
  })
  // Opening needs a mounted session: before that the session counts its window as gone and would
  // release control instead of showing an address.
  const unmount = session.mount()
  onTestFinished(unmount)
  /** What was asked since the last look. */
  const asked = () => requests.splice(0)
  return { ...started, control, opened, open, onFinish, session, unmount, asked, get: session.store.getState }
}

// Watching gives control back first, but that sends nothing while none is held. So the first
// opening asks only to watch, the second takes and attaches, and the third releases before it
// watches.
test('a user watches, takes over and hands back, in one window', async () => {
  const { session, opened, open, asked, get } = start()
  await session.open(false)
  expect(opened.location.replace).toHaveBeenLastCalledWith(address)
  await session.open(true)
  expect([get().isOpened, get().isControlling]).toEqual([true, true])
  await session.open(false)
  expect(asked()).toEqual([watch, take, attach, release, watch])
  expect(new Set(open.mock.calls.flat())).toEqual(new Set(['korvel-browser-milo']))
  await session.finish('done')
  // Control was already back, so being done costs a single request.
  expect([asked(), opened.closed, get().isOpened]).toEqual([[done], true, false])
})

// The session returns before it queues any work, so no control is taken that would have to be
// given back.
test('a browser that forbids windows is told, and the service isn’t asked', async () => {
  const { session, open, asked, get } = start()
  open.mockReturnValueOnce(null)
  await session.open(true)
  expect([get().error, asked()]).toEqual(['Allow pop-ups to open your bot’s browser.', []])
})

test('another window than the one before replaces it', async () => {
  const { session, opened, open } = start()
  await session.open(false)
  const second = createWindow()
  open.mockReturnValueOnce(second as unknown as Window)
  await session.open(false)
  expect([opened.closed, second.closed]).toEqual([true, false])
})

// Covers two moments: a window closed before control has arrived, and one closed while the user
// has control.
test('a user who closes the window gives control back, also while it is being asked for', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { session, opened, answers, asked, get, control } = start()
  // Not awaited yet: the window closes while the request for control is under way. The session
  // notices after the take, skips the attach and releases.
  const opening = session.open(true)
  opened.closed = true
  await opening
  expect([asked(), opened.location.replace.mock.calls, control.isTaken('milo')]).toEqual([
    [take, release],
    [],
    false,
  ])

  // The fake window is shared, so it has to count as open again before the next try.
  opened.closed = false
  await session.open(true)
  answers[release] = broken
  opened.closed = true
  // One second is the interval at which the session looks for a closed window. Its release fails
  // here, so control stays with the user and the error says so.
  await vi.advanceTimersByTimeAsync(1_000)
  expect(get()).toMatchObject({
    isOpened: false,
    isControlling: true,
    error: 'Could not release control. Use Release control to retry.',
  })
  // The session has stopped looking by now, so this release comes from the control itself. Its
  // store then changes, and the session clears the error on hearing of it.
  answers[release] = {}
  await vi.advanceTimersByTimeAsync(5_000)
  expect(get()).toMatchObject({ isControlling: false, error: '' })
})

// Both rows fail after control was taken: one in the request, the other when the address it
// brought is refused.
test.each([
  ['fails', broken, 'Out of order'],
  ['names a script', { url: 'javascript:alert(1)' }, 'Unsupported URL'],
])('a viewer that %s leaves neither a window nor control behind', async (_, answer, error) => {
  const { session, answers, opened, get, control } = start()
  answers[attach] = answer
  await session.open(true)
  expect([get().error, opened.closed, control.isTaken('milo')]).toEqual([error, true, false])
  expect(opened.location.replace).not.toHaveBeenCalled()
})

test('a request for help that is answered elsewhere closes the window', async () => {
  const { session, opened, control } = start()
  session.setHandoffs([handoffOf('pending')])
  await session.open(true)
  session.setHandoffs([handoffOf('done')])
  // Polled because setHandoffs starts the release without returning its promise.
  await expect.poll(() => [opened.closed, control.isTaken('milo')]).toEqual([true, false])
})

test('a request for help that is answered while the browser connects leaves no window behind', async () => {
  const { session, answers, opened, control } = start()
  session.setHandoffs([handoffOf('pending')])
  // Runs in the middle of the attach request, so the answer arrives when the window has already
  // been closed and control is back. The address must then go nowhere.
  answers[attach] = async () => {
    await control.release('milo')
    session.setHandoffs([handoffOf('done')])
    return { url: address }
  }
  await session.open(true)
  expect([opened.closed, opened.location.replace.mock.calls, control.isTaken('milo')]).toEqual([
    true,
    [],
    false,
  ])
})

test('an answer that fails can be given again, also that the user is done', async () => {
  const { session, answers, onFinish, get } = start()
  session.setHandoffs([handoffOf('pending')])
  onFinish.mockRejectedValueOnce(broken)
  await session.finish('skipped')
  expect(get().error).toBe('Out of order')
  await session.finish('skipped')
  expect([get().error, onFinish.mock.calls.length]).toEqual(['', 2])

  // Without a request for help, finishing tells the service directly instead of calling onFinish.
  session.setHandoffs([])
  const ids: string[] = []
  // push returns the new length, so only the first request, at length 1, fails. The single id in
  // the set shows that the second try repeats the first one's request_id.
  answers[done] = ({ request_id }: { request_id: string }) => (ids.push(request_id) === 1 ? broken : {})
  await session.finish('done')
  expect(get().isUnfinished).toBe(true)
  await session.finish('done')
  expect([get().isUnfinished, new Set(ids).size]).toEqual([false, 1])
})
