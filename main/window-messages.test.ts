import { EventEmitter } from 'node:events'
import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import { expect, test, vi } from 'vitest'
import type { DesktopChannels } from '#bridge/contract.ts'
import { createDesktopBridge } from '#bridge/desktop-bridge.ts'
import type { MessageTransport } from '#bridge/messages.ts'
import { refusal } from './refusals.ts'
import { createWindowMessages } from './window-messages.ts'

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown

/** Both ends of the bridge, with the runtime between them reduced to a table of handlers. */
function connect({ isOpen = true } = {}) {
  const handlers = new Map<string, Handler>()
  const pushes = new EventEmitter()
  const mainFrame = { name: 'the page' }
  const page = {
    mainFrame,
    send: (channel: string, ...args: unknown[]) => pushes.emit(channel, { sender: 'the runtime' }, ...args),
  } as unknown as WebContents
  const messages = createWindowMessages<DesktopChannels>({
    ipcMain: {
      handle: (channel, handler) => void handlers.set(channel, handler),
      removeHandler: (channel) => void handlers.delete(channel),
      ...({} as Pick<IpcMain, 'on' | 'off'>),
    },
    page: () => (isOpen ? page : undefined),
    refusal,
  })
  const invokeFrom = async (senderFrame: unknown, channel: string, ...args: unknown[]) =>
    handlers.get(channel)?.({ senderFrame } as IpcMainInvokeEvent, ...args)
  const transport = {
    invoke: (channel: string, ...args: unknown[]) => invokeFrom(mainFrame, channel, ...args),
    on: pushes.on.bind(pushes),
    off: pushes.off.bind(pushes),
  } as unknown as MessageTransport
  return { messages, invokeFrom, bridge: createDesktopBridge(transport, 'darwin') }
}

test('a call reaches its handler, and its answer or the words of its failure come back', async () => {
  const { messages, bridge } = connect()
  messages.answer('config', () => ({ apiUrl: 'http://127.0.0.1', version: '1.0.0' }))
  messages.answer('open-external', async (address) => {
    throw new Error(`Can’t open ${address}`)
  })
  expect(await bridge.config()).toEqual({ apiUrl: 'http://127.0.0.1', version: '1.0.0' })
  await expect(bridge.openExternal('x:y')).rejects.toThrow(/^Can’t open x:y$/)
})

test('an event reaches every subscriber until it unsubscribes, without the runtime’s event', () => {
  const { messages, bridge } = connect()
  const [first, second] = [vi.fn(), vi.fn()]
  const unsubscribe = bridge.onOpenSettings(first)
  bridge.onOpenSettings(first)
  bridge.onOpenSettings(second)
  unsubscribe()
  unsubscribe()
  messages.push('open-settings')
  expect([first.mock.calls, second.mock.calls]).toEqual([[[]], [[]]])
})

test('what is said only once waits until the page first listens, and a state does not', () => {
  const { messages, bridge } = connect()
  const notice = { owner: 'mira', id: 'budget', title: 'Budget', body: 'Done' }
  const [notices, later, states] = [vi.fn(), vi.fn(), vi.fn()]
  messages.push('app-notification', notice)
  messages.push('recording-state', {} as never)
  bridge.onAppNotification(notices)
  bridge.onAppNotification(later)
  bridge.onRecordingState(states)
  expect([notices.mock.calls, later.mock.calls, states.mock.calls]).toEqual([[[notice]], [], []])
})

test.each([
  ['config', { error: 'Untrusted request' }],
  ['notifications-enabled', { error: 'Untrusted notification settings request' }],
  ['recording-state', { error: 'Untrusted recording command' }],
  ['message-notification', { value: undefined }],
] as const)('%s answers only the window’s main frame', async (channel, refused) => {
  const handler = vi.fn()
  for (const isOpen of [true, false]) {
    const { messages, invokeFrom } = connect({ isOpen })
    messages.answer(channel, handler)
    for (const frame of [null, undefined, { name: 'the page' }]) {
      expect(await invokeFrom(frame, channel)).toEqual(refused)
    }
  }
  expect(handler).not.toHaveBeenCalled()
})

/** Never runs: the type check fails as soon as one of these lines is allowed. */
function _misuse({ messages, bridge }: ReturnType<typeof connect>) {
  // @ts-expect-error The address must be a text.
  bridge.openExternal(7)
  // @ts-expect-error "system" is no language.
  bridge.setAppLocale('system')
  // @ts-expect-error The version is missing.
  messages.answer('config', () => ({ apiUrl: '' }))
  // @ts-expect-error There is no such channel.
  messages.answer('configuration', () => {})
  // @ts-expect-error The image must be a text.
  messages.push('computer-preview', 7)
}
