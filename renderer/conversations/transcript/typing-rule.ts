import type { ChatMessage } from '#common/records/chat-message.ts'

type TypingState = {
  /** Something of this bot goes on. */
  busy: boolean
  /** When the bot began to write. */
  startedAt: string | null | undefined
  latestReply: ChatMessage | undefined
  /** The message that the user has just sent. */
  submitted: Pick<ChatMessage, 'created_at'> | null | undefined
}

/** Jobs and exchanges with other bots are marks in the conversation, no answers. */
export function findLatestReply(messages: readonly ChatMessage[]) {
  let latest: ChatMessage | undefined
  let latestTime = Number.NEGATIVE_INFINITY
  for (const message of messages) {
    if (message.role !== 'assistant' || message.kind === 'job' || message.kind === 'bot_exchange') continue
    const time = Date.parse(message.created_at)
    if (!(time > latestTime)) continue
    latest = message
    latestTime = time
  }
  return latest
}

/** What stands in the way of showing that the bot types: nothing ("now"), a moment ("soon"), or a newer answer. */
export function typingDue({ busy, startedAt, latestReply, submitted }: TypingState): 'now' | 'soon' | 'no' {
  const isAnsweredSince = (time = '') => {
    return latestReply !== undefined && !(Date.parse(latestReply.created_at) < Date.parse(time))
  }
  if (submitted && !isAnsweredSince(submitted.created_at)) return 'now'
  return busy && !isAnsweredSince(startedAt ?? '') ? 'soon' : 'no'
}
