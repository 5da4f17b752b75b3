import { expect, it } from 'vitest'
import { productClientContext } from './client-context.ts'
import { botOfPath, isMessagePost, type OutboxEntry, outboxMessage } from './outbox-entry.ts'

it.each([
  ['/bots/b1/messages', 'POST', true],
  ['/insights', 'POST', true],
  ['/bots/b1/messages', 'GET', false],
  ['/bots/b1/messages/m1/reaction', 'POST', false],
  ['/bots/b1/messages?page=true', 'POST', false],
  ['/insights/read', 'POST', false],
])('%s %s is a message: %s', (path, method, expected) => {
  expect(isMessagePost(path, method)).toBe(expected)
})

it('finds the bot of a conversation', () => {
  expect(botOfPath('/bots/a%2Fb/messages')).toBe('a/b')
  expect(botOfPath('/insights')).toBeUndefined()
})

it.each([
  ['pending', 'uploading'],
  ['failed', 'error'],
] as const)('shows a %s message with its files as they are on this device', (state, missing) => {
  const blob = new Blob(['pdf'])
  const file = { name: 'a.pdf', mimeType: 'application/pdf', size: 3, path: 'ada/a.pdf' }
  const entry: OutboxEntry = {
    owner: 'ada',
    id: '1',
    path: '/bots/b/messages',
    body: {
      content: 'Look',
      reply_to: 'm1',
      attachments: [
        { ...file, blob },
        { ...file, workspace: '/w', upload_status: 'ready' },
        { ...file, workspace: '/w', upload_status: 'pending' },
      ],
      client_context: productClientContext(),
    },
    createdAt: '2026-01-01T00:00:00.000Z',
    state,
    nativeAttempted: true,
  }
  const message = outboxMessage(entry)
  expect(message).toMatchObject({ id: '1', request_id: '1', role: 'user', content: 'Look', reply_to: 'm1' })
  expect(message.data).toMatchObject({
    outboxState: state,
    nativeAttempted: true,
    attachments: [
      { id: 'ada/a.pdf', file: blob, status: missing },
      { status: 'ready' },
      { status: 'uploading' },
    ],
  })
})

it.each([
  [undefined, 'web'],
  ['darwin', 'macos'],
  ['win32', 'windows'],
  ['freebsd', 'linux'],
])('calls the platform %s "%s"', (platform, expected) => {
  expect(productClientContext(platform).platform).toBe(expected)
})
