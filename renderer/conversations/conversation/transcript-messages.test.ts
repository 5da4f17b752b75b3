import { expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { OutboxEntry } from '#renderer/data/outbox.ts'
import { knownMessages, visibleMessages } from './transcript-messages.ts'

const at = (minute: number) => `2026-01-01T10:0${minute}:00Z`
const saved = (id: string, minute: number, request_id?: string) =>
  ({ id, request_id, content: id, created_at: at(minute) }) as ChatMessage
const queued = (id: string, minute: number, leftAt?: string) =>
  ({ id, body: { content: id }, createdAt: at(minute), state: 'pending', leftAt }) as OutboxEntry

test('every message shows once, in its time, wherever it is known from', () => {
  const history = [saved('first', 0), saved('mine', 2, 'request 1')]
  const known = knownMessages(history, [saved('first', 0), saved('streamed', 1)])
  const visible = visibleMessages(known, [queued('request 1', 2), queued('request 2', 3)])
  expect(visible.map(({ id }) => id)).toEqual(['first', 'streamed', 'mine', 'request 2'])
})

test('a message that waits comes after what others write meanwhile, and stands where it left', () => {
  const order = (...outgoing: OutboxEntry[]) =>
    visibleMessages([saved('before', 0), saved('from another tab', 3)], outgoing).map(({ id }) => id)
  expect(order(queued('waits', 1))).toEqual(['before', 'from another tab', 'waits'])
  expect(order(queued('left', 1, at(2)), queued('waits', 1))).toEqual([
    'before',
    'left',
    'from another tab',
    'waits',
  ])
})
