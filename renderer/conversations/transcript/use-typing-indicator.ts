import { useEffect, useMemo, useState } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { findLatestReply, typingDue } from './typing-rule.ts'

/** Bots often write several messages in a row: between two of them nothing flashes up. */
const settlingTime = 400

/** Whether the conversation shows that its bot is typing. */
export function useTypingIndicator(
  conversation: string,
  busy: boolean,
  startedAt: string | null | undefined,
  messages: readonly ChatMessage[],
  submitted: Pick<ChatMessage, 'created_at'> | null | undefined,
  idleBotBusy = false,
) {
  const latestReply = useMemo(() => findLatestReply(messages), [messages])
  const due = typingDue({ busy, startedAt, latestReply, submitted })
  const stretch = `${conversation}/${latestReply?.id ?? ''}`
  const [settled, setSettled] = useState<string | null>(null)

  useEffect(() => {
    if (due !== 'soon') return setSettled(due === 'now' ? stretch : null)
    const timer = setTimeout(setSettled, settlingTime, stretch)
    return () => clearTimeout(timer)
  }, [due, stretch])

  return idleBotBusy || due === 'now' || (due === 'soon' && settled === stretch)
}
