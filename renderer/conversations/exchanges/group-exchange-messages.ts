import type { ChatMessage } from '#common/records/chat-message.ts'
import { isSameDay } from '../message-date.ts'

export type TranscriptRow = {
  /** Of several exchange markers the first. */
  message: ChatMessage
  /** The markers that the row stands for, oldest first; none for an ordinary message. */
  exchanges: ChatMessage[]
}

const longestPause = 30 * 60_000

/** Turns a conversation's messages into rows; what bots said to each other within a while becomes one. */
export function groupExchangeMessages(messages: readonly ChatMessage[], botId: string) {
  const rows: TranscriptRow[] = []
  for (const message of messages) {
    const { kind, data } = message
    if (kind === 'error') continue
    if (kind !== 'bot_exchange') {
      rows.push({ message, exchanges: [] })
      continue
    }
    if (data.peer_bot === botId || data.peer_session) continue
    const row = rows.at(-1)
    const last = row?.exchanges.at(-1)
    if (row && last && belongTogether(last, message)) row.exchanges.push(message)
    else rows.push({ message, exchanges: [message] })
  }
  return rows
}

function belongTogether(earlier: ChatMessage, later: ChatMessage) {
  const [before, after] = [new Date(earlier.created_at), new Date(later.created_at)]
  return isSameDay(before, after) && after.getTime() - before.getTime() <= longestPause
}
