import type { ChatMessage } from '#common/records/chat-message.ts'
import { compareText } from '#renderer/data/compare-text.ts'
import { isWaiting, type OutboxEntry, outboxMessage } from '#renderer/data/outbox.ts'
import type { TranscriptRow } from '../exchanges/group-exchange-messages.ts'

const byTime = (a: ChatMessage, b: ChatMessage) => compareText(a.created_at, b.created_at)

/** What the service has of a conversation: its saved history and what a run is writing right now. */
export function knownMessages(
  history: readonly ChatMessage[],
  streamed: readonly ChatMessage[],
): readonly ChatMessage[] {
  const saved = new Set(history.map(({ id }) => id))
  const fresh = streamed.filter(({ id }) => !saved.has(id))
  return fresh.length ? [...history, ...fresh].sort(byTime) : history
}

/** Adds the user's messages that are still on their way; each gives way to its saved twin. Those still here come last. */
export function visibleMessages(known: readonly ChatMessage[], outgoing: readonly OutboxEntry[]) {
  const saved = new Set(known.map(({ request_id }) => request_id))
  const unsaved = outgoing.filter(({ id }) => !saved.has(id))
  if (!unsaved.length) return known
  const left = unsaved.filter((entry) => !isWaiting(entry)).map(outboxMessage)
  return [...[...known, ...left].sort(byTime), ...unsaved.filter(isWaiting).map(outboxMessage)]
}

/**
 * Splits rows into the quarters of an hour in which they were written, each with the row before it. The browser then
 * has a few blocks to watch instead of every row, and older rows at the front change no block that is there.
 */
export function splitByQuarterHour(rows: readonly TranscriptRow[]) {
  const blocks: { quarter: number; rows: { row: TranscriptRow; previous?: TranscriptRow }[] }[] = []
  for (const [index, row] of rows.entries()) {
    const quarter = Math.floor(Date.parse(row.message.created_at) / (15 * 60_000))
    const last = blocks.at(-1)
    const placed = { row, previous: rows[index - 1] }
    // What waits to be sent comes last, whenever it was written.
    if (last && !(quarter > last.quarter)) last.rows.push(placed)
    else blocks.push({ quarter, rows: [placed] })
  }
  return blocks
}

/** Whether a row begins a new stretch of the conversation: another day, or half an hour of silence. */
export function beginsStretch(previous: string | undefined, time: string) {
  if (previous === undefined) return true
  const before = new Date(previous)
  const now = new Date(time)
  return before.toDateString() !== now.toDateString() || now.getTime() - before.getTime() > 30 * 60_000
}
