/*
 * Checks the pure functions that merge, order and group messages, without drawing anything. Small
 * builders make saved messages and outbox entries whose ids serve as their content, so each
 * expectation is a plain list of ids in order.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { OutboxEntry } from '#renderer/data/outbox.ts'
import { knownMessages, splitByQuarterHour, visibleMessages } from './transcript-messages.ts'

/**
 * Takes a single digit, since the zero before it is fixed.
 */
const at = (minute: number) => `2026-01-01T10:0${minute}:00Z`
const saved = (id: string, minute: number, request_id?: string) =>
  ({ id, request_id, content: id, created_at: at(minute) }) as ChatMessage
const queued = (id: string, minute: number, leftAt?: string) =>
  ({ id, body: { content: id }, createdAt: at(minute), state: 'pending', leftAt }) as OutboxEntry

test('every message shows once, in its time, wherever it is known from', () => {
  const history = [saved('first', 0), saved('mine', 2, 'request 1')]
  const known = knownMessages(history, [saved('first', 0), saved('streamed', 1)])
  // The entry "request 1" gives way to "mine", which carries that request_id; "request 2" has no
  // saved twin and stays.
  const visible = visibleMessages(known, [queued('request 1', 2), queued('request 2', 3)])
  expect(visible.map(({ id }) => id)).toEqual(['first', 'streamed', 'mine', 'request 2'])
})

test('a message that waits comes after what others write meanwhile, and stands where it left', () => {
  const order = (...outgoing: OutboxEntry[]) =>
    visibleMessages([saved('before', 0), saved('from another tab', 3)], outgoing).map(({ id }) => id)
  expect(order(queued('waits', 1))).toEqual(['before', 'from another tab', 'waits'])
  // Once it has left, the entry is sorted by time between minutes 0 and 3, while the other still
  // goes to the end.
  expect(order(queued('left', 1, at(2)), queued('waits', 1))).toEqual([
    'before',
    'left',
    'from another tab',
    'waits',
  ])
})

test('rows stand in blocks that older and newer ones leave as they are', () => {
  // 10:16 falls into the same quarter as 10:20, and the rows keep the order they came in.
  const rows = ['09:59', '10:00', '10:14', '10:20', '10:16'].map((time) => ({
    message: { ...saved(time, 0), created_at: `2026-01-01T${time}:00Z` },
    exchanges: [],
  }))
  const blocks = (from: number, to: number) =>
    splitByQuarterHour(rows.slice(from, to)).map((block) => block.rows.map(({ row }) => row.message.id))
  expect(blocks(0, 5)).toEqual([['09:59'], ['10:00', '10:14'], ['10:20', '10:16']])
  // Without its neighbours the middle block holds the same rows.
  expect(blocks(1, 3)).toEqual([['10:00', '10:14']])
  const [, second] = splitByQuarterHour(rows)
  // The previous row is found across the border of a block, which the date separators rely on.
  expect(second?.rows[0]?.previous?.message.id).toBe('09:59')
})
