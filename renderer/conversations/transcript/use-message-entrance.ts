import { useMemo } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'

const entranceTime = 1_000

/** Tells which messages have just come, and therefore slide in. What was there before stands still. */
export function useMessageEntrance(conversation: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening of a conversation starts anew.
  return useMemo(createMessageEntrance, [conversation])
}

function createMessageEntrance() {
  const openedAt = Date.now()
  const firstSeen = new Map<string, number>()

  return function isEntering({ id, request_id, created_at }: ChatMessage) {
    if (Date.parse(created_at) < openedAt) return false
    // A message that was just sent and its saved copy share the request id: they enter once.
    const key = request_id || id
    const now = Date.now()
    const seenAt = firstSeen.get(key) ?? now
    firstSeen.set(key, seenAt)
    return now - seenAt < entranceTime
  }
}
