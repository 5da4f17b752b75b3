import { expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { userMessage } from '#renderer/conversations/user-message.ts'
import type { OutboxEntry } from '#renderer/data/outbox.ts'
import { knownMessages, visibleMessages } from './transcript-messages.ts'

const at = (minute: number) => `2026-01-01T10:0${minute}:00Z`
const saved = (id: string, minute: number, request_id?: string) =>
  ({ id, request_id, content: id, created_at: at(minute) }) as ChatMessage
const sent = (id: string, minute: number, bot = 'ada') => ({
  ...userMessage(id, id),
  created_at: at(minute),
  bot,
})
const queued = (id: string, minute: number, bot = 'ada') =>
  ({ id, path: `/bots/${bot}/messages`, body: { content: id }, createdAt: at(minute) }) as OutboxEntry

test('every message shows once, in its time, wherever it is known from', () => {
  const history = [saved('first', 0), saved('mine', 2, 'request 1')]
  const known = knownMessages(history, [saved('first', 0), saved('streamed', 1)])
  const visible = visibleMessages(known, {
    bot: 'ada',
    optimistic: [sent('request 1', 2), sent('request 2', 4), sent('request 3', 5), sent('to ben', 5, 'ben')],
    deliveries: [queued('request 1', 2), queued('request 2', 3), queued('also to ben', 3, 'ben')],
  })
  expect(visible.map(({ id }) => id)).toEqual(['first', 'streamed', 'mine', 'request 2', 'request 3'])
  expect(visible[3]?.created_at, 'the outbox has the say over its own').toBe(at(3))
})
