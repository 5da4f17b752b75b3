import type { ChatMessage } from '#common/records/chat-message.ts'

/** The files that a message carries, or is. */
export function filesOf({ kind, data }: ChatMessage): readonly { name?: string }[] {
  return kind === 'file' ? [data] : (data.attachments ?? [])
}

/** The last two things that were said, oldest first; answers to a bot's questions say little alone. */
export function latestChatMessages(messages: readonly ChatMessage[]) {
  const questions = new Set(messages.filter(({ kind }) => kind === 'question').map(({ id }) => id))
  return messages
    .filter(
      (message) =>
        ['user', 'assistant'].includes(message.role) &&
        message.kind !== 'bot_exchange' &&
        (message.content.trim() || filesOf(message).length > 0) &&
        !(message.role === 'user' && message.reply_to && questions.has(message.reply_to)),
    )
    .sort((a, b) => (a.created_at < b.created_at ? -1 : a.created_at > b.created_at ? 1 : 0))
    .slice(-2)
}
