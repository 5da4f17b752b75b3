/*
 * Sends messages through the calls that a page makes, and looks at where each one ends up: in a
 * system notice, inside the page, in a Mac's native module, or nowhere. A context has to be
 * reported first, since it names the account whose messages are told and the conversation that is
 * open. System notices gather in the shared `notifications` set, which the tests read, click or
 * empty. The last two tests run as on a Mac, with a made-up native module and with none.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { notifications } from '#local/desktop/notification.ts'
import { createMacNotifications } from './mac-notifications.ts'
import { registerMessageNotifications } from './message-notifications.ts'
import { pretendProgram } from './pretended-program.test-support.ts'

/**
 * The table of pictures below spoils this by replacing `png` and `iVB` in the text; without them
 * its rows would test the unchanged picture.
 */
const picture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
/**
 * The double space and the line break are there on purpose: notices show them as single spaces.
 */
const message = { owner: 'mira', bot: 'penny', id: 'news', title: 'Penny', body: 'The  train\nleaves.' }

async function register(options?: Parameters<typeof pretendProgram>[0]) {
  const pretended = pretendProgram(options)
  registerMessageNotifications(pretended.program, { isReading: (_bot, id) => id === 'answer' })
  await pretended.call('message-notification-context', { owner: 'mira', bot: null })
  return {
    ...pretended,
    notify: (changes: object = {}) => pretended.call('message-notification', { ...message, ...changes }),
    // The given context is spread last, so it can replace the owner as well.
    look: (context: object) => pretended.call('message-notification-context', { owner: 'mira', ...context }),
  }
}

test('a message is told once, and its notice opens it', async () => {
  const { notify, shown, choose, push, show } = await register()
  await notify()
  await notify()
  expect(shown()).toEqual(['Penny: The train leaves.'])
  choose()
  expect(show).toHaveBeenCalled()
  expect(push.mock.calls).toEqual([['message-notification-open', { bot: 'penny', id: 'news' }]])
  // So many other ids push the first one out of what is remembered, and the same message is told
  // once more at the end. The long body is cut to 140 characters: 139 and the ellipsis.
  for (let id = 0; id < 4_096; id++) await notify({ id: String(id), body: 'x'.repeat(200) })
  expect(shown()[0]).toBe(`Penny: ${'x'.repeat(139)}…`)
  notifications.clear()
  await notify()
  expect(shown()).toHaveLength(1)
})

test('with the window in front the notice shows inside it, unless the conversation does already', async () => {
  const { window, notify, look, shown, push } = await register()
  window.isInFront = true
  await look({ bot: 'penny' })
  await notify()
  expect(push).not.toHaveBeenCalled()
  // The id is the one just withheld for penny, yet wren's message is told. A title of 101 letters
  // loses its last, without an ellipsis.
  await notify({ bot: 'wren', title: 'W'.repeat(101) })
  const notice = { owner: 'mira', title: 'W'.repeat(100), body: 'The train leaves.', bot: 'wren', id: 'news' }
  expect(push.mock.calls).toEqual([['app-notification', notice]])
  expect(shown()).toEqual([])
})

test('an answer that is read above the meeting doesn’t show again over the shared screen', async () => {
  const { notify, shown } = await register()
  // Differs from an ordinary message only in its id, for which `register` answers that it is being
  // read.
  await notify({ id: 'answer' })
  expect(shown()).toEqual([])
})

test('nobody is told of another’s messages, nor opens them after a change of account', async () => {
  const { notify, look, shown, choose, push } = await register()
  // Another owner, a bot that isn't text, and an empty title: each is dropped quietly, without the
  // call being rejected.
  await notify({ owner: 'ben' })
  await notify({ bot: 7 })
  await notify({ title: '' })
  expect(shown()).toEqual([])
  await notify()
  // Kept in hand so that it can still be clicked after the change of account, when it is no longer
  // among those shown.
  const [old] = notifications
  old?.timeOut()
  await look({ owner: 'ben' })
  expect(shown()).toEqual([])
  old?.choose()
  // The same message was turned away while mira was signed in. Being turned away doesn't count as
  // told, so it shows now.
  await notify({ owner: 'ben' })
  expect(shown()).toHaveLength(1)
  await look({ owner: null })
  choose()
  expect(push).not.toHaveBeenCalled()
})

test('switching notifications off removes them, and what came meanwhile is never told', async () => {
  const { notify, call, shown, program, folder } = await register()
  await notify()
  await expect(call('set-notifications-enabled', 'no')).rejects.toThrow('Invalid notification preference')
  expect(await call('set-notifications-enabled', false)).toBe(false)
  expect(shown()).toEqual([])
  await notify({ id: 'later' })
  // Sent together without waiting for one another; the last one wins. The message that came while
  // notices were off still counts as told.
  await Promise.all([true, false, true].map((wanted) => call('set-notifications-enabled', wanted)))
  expect(await call('notifications-enabled')).toBe(true)
  await notify({ id: 'later' })
  expect(shown()).toEqual([])
  expect(program.notificationPreference.notificationsEnabled()).toBe(true)
  // A directory under this name makes saving fail. The call is then rejected, and the setting
  // stays as it was.
  mkdirSync(join(folder, 'notification-preferences.json.tmp'))
  await expect(call('set-notifications-enabled', false)).rejects.toThrow()
  expect(await call('notifications-enabled')).toBe(true)
})

test.each([
  ['a PNG', picture, { width: 128, height: 128 }],
  ['another kind of picture', picture.replace('png', 'jpeg'), undefined],
  ['too large a picture', picture.replace('iVB', `iVB${'A'.repeat(360_000)}`), undefined],
  ['no picture', 'https://example.com/penny.png', undefined],
])('%s becomes the notice’s icon, or nothing', async (_, avatar, size) => {
  const { notify } = await register()
  await notify({ avatar })
  const icon = [...notifications][0]?.options.icon
  expect(typeof icon === 'object' ? icon.getSize() : icon).toEqual(size)
})

function makeNativeModule() {
  // `clear` empties this same array instead of replacing it, so a test that holds the module sees
  // the notices go.
  const sent: Record<string, string>[] = []
  let listener: (event: string) => void = () => {}
  return {
    sent,
    listen: (callback: typeof listener) => {
      listener = callback
    },
    send: vi.fn((text: string) => void sent.push(JSON.parse(text))),
    clear: vi.fn(() => void sent.splice(0)),
    // Events pass as JSON text, as they do from the real module, because the receiving side parses
    // them.
    tell: (event: object) => listener(JSON.stringify(event)),
  }
}

test('a Mac’s own module shows messages, and Electron those that it can’t', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { program, call, push, shown, folder } = pretendProgram({ platform: 'darwin' })
  const native = makeNativeModule()
  const load = vi.fn(() => native)
  registerMessageNotifications(program, { macNotifications: createMacNotifications(program, load) })
  await call('message-notification-context', { owner: 'mira', bot: null })
  // Loading waits for the first message; a context alone doesn't cause it.
  expect(load).not.toHaveBeenCalled()

  await call('message-notification', { ...message, avatar: picture, theme: 'light' })
  await call('message-notification', { ...message, id: 'more', color: 'blue' })
  // Two messages, one load. The app isn't packaged here, so the path lies in the program's own
  // folder.
  expect(load.mock.calls).toEqual([[join(folder, 'native/bin/message-notifications.node')]])
  const [first, second] = native.sent
  const look = { title: 'Penny', body: 'The train leaves.' }
  // Both messages come from the same owner and bot, whose hash is the identity; their ids differ,
  // being random.
  expect(first).toMatchObject({ ...look, avatar: picture, theme: 'light', identity: second?.identity })
  // An exact comparison: owner and bot themselves don't reach the module, and a message without a
  // theme gets the dark one.
  expect(second).toEqual({
    ...look,
    id: expect.stringMatching(/^tandelo-message:[0-9a-f-]{36}$/),
    identity: expect.stringMatching(/^[0-9a-f]{64}$/),
    color: 'blue',
    theme: 'dark',
  })
  // The first click uses up its callback, so the second does nothing. A failed delivery drops the
  // callback too, and the late click on the second notice opens nothing.
  native.tell({ type: 'click', id: first?.id })
  native.tell({ type: 'click', id: first?.id })
  native.tell({ type: 'failed', id: second?.id, detail: 'Not allowed' })
  native.tell({ type: 'click', id: second?.id })
  expect(push.mock.calls).toEqual([['message-notification-open', { bot: 'penny', id: 'news' }]])
  expect(warn.mock.calls).toEqual([['[message-notification] Native delivery failed:', 'Not allowed']])

  // Throws for one message only. The bridge then answers false, and Electron's notice takes over.
  native.send.mockImplementationOnce(() => {
    throw new Error('Busy')
  })
  await call('message-notification', { ...message, id: 'last' })
  expect(shown()).toEqual(['Penny: The train leaves.'])
  // Has to clear both kinds at once: those handed to the module and the one that Electron showed
  // in its place.
  await call('set-notifications-enabled', false)
  expect(native.sent).toEqual([])
  expect(shown()).toEqual([])
})

test('a Mac without the module says so once, and shows ordinary notices without a picture', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // No bridge is passed in, so the module is really looked for, and loading it throws. The attempt
  // is remembered, which is why two messages give a single warning.
  const { notify, shown } = await register({ platform: 'darwin' })
  await notify({ avatar: picture })
  await notify({ id: 'more' })
  expect(shown()).toHaveLength(2)
  expect([...notifications][0]?.options.icon).toBeUndefined()
  expect(warn.mock.calls).toEqual([
    [
      '[message-notification] macOS bridge unavailable:',
      expect.stringContaining('message-notifications.node'),
    ],
  ])
})
