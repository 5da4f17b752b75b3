import { expect, onTestFinished, test, vi } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { createBrowserControl } from '#renderer/data/browser-control.ts'
import { createCloudComputer } from '#renderer/data/cloud-computer.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createDesktopBrowserSession } from './desktop-browser-session.ts'

const status = 'GET /bots/milo/computer/status'
const watch = 'POST /bots/milo/computer/connect?observe=true&viewer=url'
const attach = 'POST /computer/viewer?bot_id=milo&observe=true&activate=false'
/**
 * The same path as for watching, without its query, so that the two can be answered, held and
 * counted apart.
 */
const take = 'POST /bots/milo/computer/connect'
const release = 'POST /computer/disconnect?bot_id=milo'
const done = 'POST /bots/milo/browser-done'
const broken = new Error('Out of order')
/**
 * Far enough ahead that a browser counts as running; the test of expiry sets the present moment
 * instead.
 */
const later = '2999-01-01T00:00:00Z'

const handoffOf = (id: string, status: 'pending' | 'done') =>
  ({ id, kind: 'browser_handoff', content: 'Please sign in.', data: { status } }) as ChatMessage

/** A view as the main process keeps it, which notes whatever the session does to it. */
function createView() {
  // What the main process would report. Each entry does nothing until the session subscribes,
  // which puts its own callback there.
  const tell = { closed: () => {}, takeover: () => {}, collapsed: () => {}, preview: (_: string) => {} }
  const view = { isOpen: false, isExpanded: false, isInteractive: false, hasHandoff: false }
  /** Every expansion, so that none is missed that would lose the click that asks for control. */
  const expansions: string[] = []
  const on =
    <Name extends keyof typeof tell>(name: Name) =>
    (callback: (typeof tell)[Name]) => {
      tell[name] = callback
      // Unsubscribing has no effect here: the callbacks stay callable after an unmount.
      return () => {}
    }
  const bridge = {
    openBrowser: vi.fn(async () => {
      // A new connection begins small and without input, whatever the view was before.
      Object.assign(view, { isOpen: true, isExpanded: false, isInteractive: false })
    }),
    closeBrowser: vi.fn(async () => void Object.assign(view, { isOpen: false, isExpanded: false })),
    async setBrowserExpanded(isExpanded: boolean, isInteractive = false, hasHandoff = false) {
      // Expanding needs an open view; shrinking a closed one is let through.
      if (isExpanded && !view.isOpen) throw new Error('Browser disconnected. Click the preview to reconnect.')
      Object.assign(view, { isExpanded, isInteractive, hasHandoff })
      // Noted only when the expansion has succeeded, as one of three words.
      expansions.push(!isExpanded ? 'small' : isInteractive ? 'interactive' : 'watching')
    },
    onBrowserClosed: on('closed'),
    onBrowserTakeover: on('takeover'),
    onBrowserCollapsed: on('collapsed'),
    onBrowserPreview: on('preview'),
  }
  /** The connection breaks. */
  function lose() {
    // The view is gone before the session hears of it, so whatever the session does in its
    // callback already meets a closed view.
    Object.assign(view, { isOpen: false, isExpanded: false, isInteractive: false })
    tell.closed()
  }
  return { bridge, view, expansions, tell, lose }
}

async function start() {
  const started = startAccount()
  const { account, answers } = started
  const viewer = { url: 'https://files.example/computer/open', generation: 'first' }
  // Has the same generation as the viewer's answer, so a refresh with it speaks of the browser
  // that is already connected. Tests change the generation to stand for a browser that began anew.
  const ready = { status: 'ready', generation: 'first', expires_at: later, login_sync: {} }
  // The status begins as stopped, so mounting alone attaches nothing and a test decides when the
  // browser opens.
  Object.assign(answers, {
    [status]: { status: 'stopped' },
    [watch]: viewer,
    [attach]: viewer,
    [take]: { generation: 'first' },
  })
  // Remembers nothing and reports nothing abandoned, so no test begins with control left over from
  // before.
  const memory = { keep() {}, forget() {}, end() {}, abandoned: async () => [] }
  const control = createBrowserControl(account, memory)
  const main = createView()
  const computer = createCloudComputer({
    api: () => account.api,
    control: () => control,
    desktop: main.bridge,
    openExternal: async () => {},
  })
  const notices = { fail: vi.fn(), warn: vi.fn(), control: vi.fn(), endControl: vi.fn(), endFailure: vi.fn() }
  // Stands for the answer to a handoff: it makes the view small and gives control back. Without a
  // handoff, finishing goes to the service's own request instead.
  const onFinish = vi.fn(async (_handoff: ChatMessage, _answer: string): Promise<unknown> => {
    await main.bridge.setBrowserExpanded(false)
    return control.releaseAnywhere('milo')
  })
  const api: Api = async (path, method, body, options) => {
    options?.signal?.throwIfAborted()
    // Loses the race to any answer unless the signal aborts. This lets the session end a request
    // whose answer is held back or never comes.
    const ended = new Promise<never>((_, reject) => {
      options?.signal?.addEventListener('abort', () => reject(options.signal?.reason))
    })
    return Promise.race([account.api(path, method, body) as never, ended])
  }
  const session = createDesktopBrowserSession('milo', {
    api,
    bridge: main.bridge,
    computer,
    control,
    notices,
    onFinish,
  })
  const unmount = session.mount()
  const settled = () => expect.poll(() => session.store.getState().isBusy).toBe(false)
  // Mounting asks for the status by itself. Waiting for that request keeps it from using up an
  // answer that a test sets up next.
  await expect.poll(() => started.countOf(status)).toBe(1)
  /** Keeps the next answers to a request until the returned function is called. */
  function hold(request: string) {
    const gate = Promise.withResolvers<void>()
    const answer = answers[request]
    // The waiting requests get the answer from before the hold. The returned function also puts
    // that answer back, so later requests no longer wait.
    answers[request] = () => gate.promise.then(() => answer)
    return () => {
      answers[request] = answer
      gate.resolve()
    }
  }
  return {
    ...started,
    ...main,
    ready,
    session,
    control,
    computer,
    notices,
    onFinish,
    unmount,
    hold,
    settled,
    get: session.store.getState,
    told: () => notices.fail.mock.calls.map(([failure]) => (failure as Error).message),
  }
}

test('a user watches, takes over with a click in the page, gives control back and leaves', async () => {
  const { session, view, tell, expansions, control, notices, get, settled } = await start()
  // Opening with false only watches: the view covers the window, but takes no input and no
  // control.
  await session.open(false)
  expect([view, get().isExpanded, control.isTaken('milo')]).toMatchObject([
    { isInteractive: false },
    true,
    false,
  ])
  // Stands for the click into the page, which the main process reports.
  tell.takeover()
  await settled()
  expect([view.isInteractive, get().isControlling]).toEqual([true, true])
  // One expansion in between would have lost the click.
  expect(expansions).toEqual(['watching', 'interactive'])
  await session.release()
  // Giving control back leaves the page large; leaving it is a step of its own.
  expect([view.isInteractive, view.isExpanded, get().isControlling]).toEqual([false, true, false])
  expect(notices.control.mock.calls).toEqual([
    ['You’re now controlling the browser.'],
    ['Browser control released.'],
  ])
  await session.collapse()
  expect([view.isExpanded, get().isExpanded]).toEqual([false, false])
})

test('taking control follows the browser to a new connection', async () => {
  const { session, answers, view, bridge } = await start()
  // Control is granted for another generation than the one being watched. The view has to attach a
  // second time before it may take input, or the user would act on the old connection.
  answers[take] = { generation: 'second' }
  answers[attach] = { url: 'https://files.example/computer/open', generation: 'second' }
  await session.open(true)
  expect(bridge.openBrowser).toHaveBeenCalledTimes(2)
  expect(view).toMatchObject({ isExpanded: true, isInteractive: true })
})

test.each([
  ['closes the view', ({ session }) => session.collapse()],
  ['presses Escape in it', ({ tell }) => tell.collapsed()],
  ['goes to a notification', ({ computer }) => computer.dismissBrowser()],
  ['leaves the conversation', ({ unmount }) => unmount()],
  ['loses the connection', ({ lose }) => lose()],
] satisfies [string, (started: Awaited<ReturnType<typeof start>>) => unknown][])(
  'control that arrives after its user %s is given back at once',
  async (_, leave) => {
    const started = await start()
    const { session, tell, hold, countOf, view, control } = started
    await session.open(false)
    const answer = hold(take)
    tell.takeover()
    // The user may leave only once the request is on its way; before that there would be no late
    // control to give back.
    await expect.poll(() => countOf(take)).toBe(1)
    // Not awaited, because leaving may itself wait for the answer that is still held.
    void leave(started)
    answer()
    await expect.poll(() => countOf(release)).toBe(1)
    await expect.poll(() => control.isTaken('milo')).toBe(false)
    // Closing leaves the input flag of this view as it was, so the flag counts only while the view
    // is open.
    expect([view.isInteractive && view.isOpen, view.isExpanded]).toEqual([false, false])
  },
)

test('whoever clicked twice and turns to something else while the browser connects isn’t covered by it', async () => {
  const { session, computer, control, expansions, hold, settled, countOf } = await start()
  const answer = hold(watch)
  void session.open(true)
  // The second click joins or is dropped, for the service gets one request to watch.
  void session.open(true)
  await expect.poll(() => countOf(watch)).toBe(1)
  computer.dismissBrowser()
  answer()
  await settled()
  // A set, since it doesn't matter how often the view was made small, only that it was never
  // anything else.
  expect([new Set(expansions), control.isTaken('milo')]).toEqual([new Set(['small']), false])
  // The dismissal ended that opening alone; a new one covers the window again.
  await session.open(false)
  expect(expansions.at(-1)).toBe('watching')
})

test('a browser doesn’t cover the sentence that its user is in by then, nor get the rest of it', async () => {
  const { session, view, control, hold, settled, countOf } = await start()
  const field = document.body.appendChild(document.createElement('textarea'))
  onTestFinished(() => field.remove())
  const answer = hold(take)
  void session.open(true)
  await expect.poll(() => countOf(take)).toBe(1)
  // A focused field with text in it is what holds the expansion back. The view stays connected but
  // small, and the control that was granted meanwhile is returned.
  field.focus()
  field.value = 'Meanwhile'
  answer()
  await settled()
  expect([view.isOpen, view.isExpanded, control.isTaken('milo')]).toEqual([true, false, false])
  // Their message has been sent, and they wait for it.
  field.value = ''
  // The field still has the focus, but it is empty, so nothing is interrupted and the browser may
  // come up.
  await session.open(true)
  expect(view.isInteractive).toBe(true)
})

test('whoever leaves just as the browser comes up isn’t told that it failed', async () => {
  const { session, bridge, computer, control, told } = await start()
  // The user leaves during the expansion, which then fails. The failure concerns something nobody
  // wants any longer, so it must not be told, while control still goes back.
  vi.spyOn(bridge, 'setBrowserExpanded').mockImplementationOnce(async () => {
    computer.dismissBrowser()
    throw broken
  })
  await session.open(true)
  await expect.poll(() => control.isTaken('milo')).toBe(false)
  expect(told()).toEqual([])
})

test('a lost connection is told, and control is owed until the service takes it back', async () => {
  // Only these two are replaced, so the retries can be stepped through while the clock for dates
  // stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { session, answers, lose, told, control, get, ready, countOf } = await start()
  await session.open(true)
  // The service refuses to take control back, so the session still owes it after the connection is
  // lost.
  answers[release] = broken
  lose()
  expect([told()[0], get().isExpanded]).toEqual(['Browser disconnected', false])
  await vi.advanceTimersByTimeAsync(0)
  // The same browser comes back.
  answers[status] = ready
  await session.refresh()
  // Control counts as held until the service has confirmed the release, and the store says so when
  // the same browser is back.
  expect([control.isTaken('milo'), get().isControlling]).toEqual([true, true])
  answers[release] = {}
  // A further attempt falls within these five seconds and now succeeds without the user doing
  // anything.
  await vi.advanceTimersByTimeAsync(5_000)
  expect([control.isTaken('milo'), get().isControlling]).toEqual([false, false])
  const { length } = told()
  await vi.advanceTimersByTimeAsync(60_000)
  // The release was sent more than once, yet a whole minute later no further failure has been
  // told.
  expect([countOf(release) > 1, told().length]).toEqual([true, length])
  vi.useRealTimers()
})

test('the small picture follows the service; a browser that begins anew has nobody in control', async () => {
  const { session, answers, ready, tell, get, view, countOf, told } = await start()
  answers[status] = ready
  await session.refresh()
  tell.preview('data:1')
  expect([view.isOpen, get().snapshot]).toEqual([true, 'data:1'])
  await session.refresh()
  // The generation is unchanged, so the second refresh keeps the connection instead of attaching
  // again.
  expect(countOf(attach)).toBe(1)

  await session.open(true)
  // A new generation means another browser, so the large view, the control and the old picture all
  // lose their meaning at once.
  answers[status] = { ...ready, generation: 'second' }
  answers[attach] = { url: 'https://files.example/computer/open', generation: 'second' }
  await session.refresh()
  expect([get().isExpanded, get().isControlling, get().snapshot]).toEqual([false, false, undefined])
  // Two attachments in all: one for each generation, as opening used the existing one. No release
  // is sent, because control ended with the old browser.
  expect([countOf(attach), countOf(release), told()]).toEqual([2, 0, ['Browser disconnected']])

  // Ready, but expiring at this very moment: the view closes although the status still says it
  // runs.
  answers[status] = { ...ready, generation: 'second', expires_at: new Date().toISOString() }
  await session.refresh()
  expect(view.isOpen).toBe(false)
})

test('a browser that begins anew is shown, though it says so while the old one is given back', async () => {
  const { session, answers, ready, lose, hold, view, countOf } = await start()
  await session.open(true)
  // Keeps the session occupied with giving the old browser back while the news of the new one
  // arrives.
  const answer = hold(release)
  lose()
  await expect.poll(() => countOf(release)).toBe(1)
  answers[status] = { ...ready, generation: 'second' }
  // Not awaited, since it may have to wait for the release. The news mustn't be lost for coming
  // too early.
  void session.refresh()
  answer()
  await expect.poll(() => view.isOpen).toBe(true)
})

test('a click doesn’t wait for a status that never comes, and shows that it works', async () => {
  const { session, answers, get, view } = await start()
  answers[status] = () => new Promise(() => {})
  void session.refresh()
  const opening = session.open(false)
  // Read without an await in between: the click has to show its effect immediately.
  expect(get().isBusy).toBe(true)
  await opening
  expect(view.isExpanded).toBe(true)
})

test('a request for help that comes or goes moves the page that covers it, but never during a take-over', async () => {
  const { session, view, expansions, tell, hold, settled, countOf } = await start()
  await session.open(false)
  session.setHandoffs([handoffOf('a', 'pending')])
  // A handoff that comes while watching is passed on to the main process, without giving the page
  // any input.
  await expect.poll(() => view).toMatchObject({ hasHandoff: true, isInteractive: false })
  session.setHandoffs([])
  await expect.poll(() => view.hasHandoff).toBe(false)

  const answer = hold(take)
  // Emptied in place, because the view goes on adding to this same array.
  expansions.length = 0
  tell.takeover()
  await expect.poll(() => countOf(take)).toBe(1)
  session.setHandoffs([handoffOf('b', 'pending')])
  answer()
  await settled()
  // A single expansion brings both the input and the room for the request. One for the request
  // alone, in the midst of the take-over, would be a further entry here.
  expect([expansions, view.hasHandoff]).toEqual([['interactive'], true])
})

test('a request that is answered on another device ends the user’s control here', async () => {
  const { session, view, get, control } = await start()
  session.setHandoffs([handoffOf('a', 'pending')])
  await session.open(true)
  // Older messages on screen are no answer.
  session.setHandoffs([])
  expect(get().isControlling).toBe(true)
  session.setHandoffs([handoffOf('a', 'pending')])
  // The same id, now done: this is the answer that ends control. The page stays large and can
  // still be watched.
  session.setHandoffs([handoffOf('a', 'done')])
  await expect.poll(() => control.isTaken('milo')).toBe(false)
  await expect.poll(() => view).toMatchObject({ isExpanded: true, isInteractive: false, hasHandoff: false })
})

test('a failed answer leaves a page that can be watched and taken over again', async () => {
  const { session, view, tell, onFinish, get, told, settled, control } = await start()
  session.setHandoffs([handoffOf('a', 'pending')])
  await session.open(true)
  // Fails after control has already gone back, the case in which page and control could come to
  // disagree.
  onFinish.mockImplementationOnce(async () => {
    await control.releaseAnywhere('milo')
    throw broken
  })
  await session.finish('done')
  expect(told()).toEqual(['Out of order'])
  expect([view, get()]).toMatchObject([
    { isExpanded: true, isInteractive: false },
    { isExpanded: true, isControlling: false },
  ])
  tell.takeover()
  await settled()
  expect(view.isInteractive).toBe(true)
  await session.finish('skipped')
  // The request is still pending after the failed answer, so the second try goes to the same one.
  expect(onFinish.mock.lastCall).toMatchObject([{ id: 'a' }, 'skipped'])
  expect([view.isExpanded, get().isExpanded, control.isTaken('milo')]).toEqual([false, false, false])
})

test('the bot hears once that its user is done, however often that had to be sent', async () => {
  const { session, answers, get, control } = await start()
  const ids: unknown[] = []
  answers[done] = (body: { request_id: string }) => {
    ids.push(body.request_id)
    // The first message fails and every later one gets through.
    return ids.length === 1 ? broken : {}
  }
  await session.open(true)
  await session.finish('done')
  // Control is already back, but the message is still owed. The view stays open so that the user
  // can send it again.
  expect([get().isUnfinished, get().isExpanded, control.isTaken('milo')]).toEqual([true, true, false])
  await session.finish('done')
  expect([get().isUnfinished, get().isExpanded]).toEqual([false, false])
  await session.open(true)
  await session.finish('done')
  // The retry repeats the id, by which the service can tell it from a new message. The next visit
  // to the browser gets another id.
  expect(ids[1]).toBe(ids[0])
  expect(ids[2]).not.toBe(ids[0])
})

test.each([
  ['the service refuses the viewer', watch],
  ['the service refuses control', take],
])('opening fails when %s: the window is free, and nothing stays taken', async (_, request) => {
  const { session, answers, get, view, told, control } = await start()
  // The first case fails before there is a view, the second when the view is already attached and
  // has to be closed again.
  answers[request] = broken
  await session.open(true)
  expect([told(), get().isExpanded, view.isOpen]).toEqual([['Out of order'], false, false])
  await expect.poll(() => control.isTaken('milo')).toBe(false)
})

test('a main process that says nothing locks nobody in', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { session, bridge, get, view } = await start()
  await session.open(true)
  // From here on the main process never answers a change of size.
  bridge.setBrowserExpanded = () => new Promise(() => {})
  const leaving = session.collapse()
  // The app's own state is free straight away, without waiting for the main process.
  expect(get().isExpanded).toBe(false)
  // Runs past the time limit on the expansion, after which the view is closed instead of made
  // small.
  await vi.advanceTimersByTimeAsync(60_000)
  await leaving
  expect([view.isOpen, get().isBusy]).toEqual([false, false])
  vi.useRealTimers()
})

test('the same warning about sign-ins is told once, until it has gone and come back', async () => {
  const { session, answers, ready, notices } = await start()
  // The second conflict is silent as it repeats the first. The empty object clears it, so the
  // third is told again. Null clears the other warning in the same way, which makes four notices
  // from seven refreshes.
  for (const login_sync of [
    { conflicts: 1 },
    { conflicts: 1 },
    {},
    { conflicts: true },
    { unavailable: true },
    null,
    { unavailable: true },
  ]) {
    answers[status] = { ...ready, login_sync }
    await session.refresh()
  }
  const conflict = 'Login changes conflict. Ask your bot to check the account.'
  const unavailable = 'Login sharing is unavailable. Check the account before continuing.'
  expect(notices.warn.mock.calls.map(([text]) => text)).toEqual([
    conflict,
    conflict,
    unavailable,
    unavailable,
  ])
})
