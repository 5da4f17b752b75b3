import { useEffect, useRef } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'

/** Finds the error messages of a conversation that came after the tracker, each once. */
function createChatErrorTracker(startedAt = Date.now()) {
  const seen = new Set<string>()
  return (messages: readonly ChatMessage[]) =>
    messages.filter((message) => {
      if (message.kind !== 'error' || seen.has(message.id)) return false
      seen.add(message.id)
      return Date.parse(message.created_at) >= startedAt
    })
}

/** Tells each new error of the open conversation once; what stood there when it was opened is not told. */
export function useChatErrorToasts(
  conversation: string | null,
  messages: readonly ChatMessage[],
  notify: (content: string, message: ChatMessage) => void,
) {
  const tracker = useRef<{ conversation: string | null; track: ReturnType<typeof createChatErrorTracker> }>(
    null,
  )
  useEffect(() => {
    if (tracker.current?.conversation !== conversation) {
      tracker.current = { conversation, track: createChatErrorTracker() }
    }
    for (const message of tracker.current?.track(messages) ?? []) notify(message.content, message)
  }, [conversation, messages, notify])
}
