import type { ChatMessage } from '#common/records/chat-message.ts'
import { isWaiting, type OutboxEntry, outboxMessage } from '#renderer/data/outbox.ts'

const byTime = (a: ChatMessage, b: ChatMessage) =>
  a.created_at < b.created_at ? -1 : a.created_at > b.created_at ? 1 : 0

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

/** Whether a row begins a new stretch of the conversation: another day, or half an hour of silence. */
export function beginsStretch(previous: string | undefined, time: string) {
  if (previous === undefined) return true
  const before = new Date(previous)
  const now = new Date(time)
  return before.toDateString() !== now.toDateString() || now.getTime() - before.getTime() > 30 * 60_000
}
