import { useEffect, useRef } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'

const lostConnection = /fetch failed|failed to fetch|network|connection.*lost|load failed|offline/i
const technical = /exception|traceback|\.swift:\d|stack trace|sqlstate/i

/** What a user reads about a failure in a chat; the caller translates it. A service's own explanation passes. */
export function chatErrorMessage(error: unknown) {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  if (lostConnection.test(text)) return 'Connection lost. Please try again.'
  const unhelpful =
    !text ||
    isForProgrammers(error) ||
    text === 'I ran into an error. Please try again.' ||
    technical.test(text) ||
    text.length > 250
  return unhelpful ? 'Something went wrong. Please try again.' : text
}

/** What the platform says when an answer isn't what was agreed. */
function isForProgrammers(error: unknown) {
  return error instanceof TypeError || error instanceof SyntaxError
}

/** What a user reads about a message that did not go out; the caller translates it. */
export function messageSendErrorMessage(error: unknown) {
  return error instanceof Error && error.message.startsWith('Message saved')
    ? 'Message saved, but bot startup wasn’t confirmed. Please try again.'
    : 'Message didn’t send. Please try again.'
}

/** Finds the error messages of a conversation that came after the tracker, each once. */
export function createChatErrorTracker(startedAt = Date.now()) {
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
