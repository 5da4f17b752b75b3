import type { ChatMessage } from '#common/records/chat-message.ts'

/** Whether the user has gone on with something else since the question was asked. */
export function questionMovedOn(
  messages: readonly Pick<ChatMessage, 'id' | 'role' | 'reply_to'>[],
  id: string,
) {
  const asked = messages.findIndex((message) => message.id === id)
  return (
    asked !== -1 && messages.slice(asked + 1).some(({ role, reply_to }) => role === 'user' && reply_to !== id)
  )
}
