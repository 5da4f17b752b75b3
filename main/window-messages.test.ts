import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron'
import { expect, test, vi } from 'vitest'
import type { DesktopChannels } from '#bridge/contract.ts'
import { createDesktopBridge } from '#bridge/desktop-bridge.ts'
import type { MessageTransport } from '#bridge/messages.ts'
import { refusal } from './refusals.ts'
import { createWindowMessages } from './window-messages.ts'

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown
type Listener = Parameters<MessageTransport['on']>[1]

/** Both ends of the bridge, with the runtime between them reduced to a table of handlers. */
function connect({ isOpen = true } = {}) {
  const handlers = new Map<string, Handler>()
  const listeners = new Set<Listener>()
  const mainFrame = { name: 'the page' }
  const page = {
    mainFrame,
    send: (_channel: string, ...args: unknown[]) => {
      for (const listener of [...listeners]) listener({ sender: 'the runtime' } as never, ...args)
    },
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
    on: (_channel: string, listener: Listener) => void listeners.add(listener),
    off: (_channel: string, listener: Listener) => void listeners.delete(listener),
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
