import { useLayoutEffect, useMemo } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'

const entranceTime = 1_000

/** Tells which messages have just come, and therefore slide in. What was there before stands still. */
export function useMessageEntrance(conversation: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening of a conversation starts anew.
  const opening = useMemo(() => ({ at: Date.now(), firstSeen: new Map<string, number>() }), [conversation])
  const drawn = new Set<string>()
  useLayoutEffect(() => {
    // React may give up what it has begun to draw: a message enters once it is on the screen.
    for (const key of drawn) if (!opening.firstSeen.has(key)) opening.firstSeen.set(key, Date.now())
  })

  return function isEntering({ id, request_id, created_at }: ChatMessage) {
    if (Date.parse(created_at) < opening.at) return false
    // A message that was just sent and its saved copy share the request id: they enter once.
    const key = request_id || id
    drawn.add(key)
    const seenAt = opening.firstSeen.get(key)
    return seenAt === undefined || Date.now() - seenAt < entranceTime
  }
}
