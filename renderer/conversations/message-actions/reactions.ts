import type { ChatMessage, ChatMessageData } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from '#renderer/data/account.ts'
import { t } from '#renderer/data/texts.ts'

/** The ones at hand; the others are behind "More emoji". */
export const reactions = ['👍', '👎', '❤️', '😂', '🎉', '😮']

/** What the user and the bot think of a message, for its badge. */
export function messageReactions({ reaction, bot_reaction }: ChatMessageData) {
  const bots = bot_reaction?.emoji
  const labels = [
    reaction && t('You reacted {{v0}}', { v0: reaction }),
    bots && t('Bot reacted {{v0}}', { v0: bots }),
  ]
  return {
    emoji: [reaction, bots].filter(Boolean).join(' ') || null,
    label: labels.filter(Boolean).join('; '),
  }
}

type ReactOptions = {
  botId: string
  /** Choosing the emoji that the message has takes it away again. */
  emoji: string
  /** The message as it is now; it may change while the request runs. */
  newest: () => ChatMessage
  onUpdate: (message: ChatMessage) => void
}

/** Shows the user's reaction at once and tells the service. If that fails, the message loses the reaction again. */
export async function react({ botId, emoji, newest, onUpdate }: ReactOptions) {
  const { id, data } = newest()
  const former = data.reaction ?? null
  const reaction = emoji === former ? null : emoji
  const show = (shown: string | null) => {
    const message = newest()
    onUpdate({ ...message, data: { ...message.data, reaction: shown } })
  }
  show(reaction)
  try {
    const path = `${requestPath('bots', botId, 'messages', id)}/reaction`
    onUpdate(
      await account().api<ChatMessage>(path, 'PATCH', { emoji: reaction, request_id: crypto.randomUUID() }),
    )
  } catch (error) {
    if ((newest().data.reaction ?? null) === reaction) show(former)
    throw error
  }
}
