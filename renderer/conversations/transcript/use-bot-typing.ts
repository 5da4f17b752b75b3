import type { Bot } from '#common/records/bot.ts'
import { activeRun, mainActivityRun } from '#renderer/data/bot-activity.ts'
import { useConversation } from '../conversation/conversation-data.tsx'
import { useConversations } from '../conversations.ts'
import { useTypingIndicator } from './use-typing-indicator.ts'

/** Whether the bot shows that it is at work, and with what. */
export function useBotTyping(bot: Bot) {
  const { stream, visible, outgoing } = useConversation()
  const runs = useConversations((state) => state.runs)
  const submission = useConversations(({ typingSubmission }) => typingSubmission)
  // Nobody answers a message that hasn't left, or that was taken back.
  const waits = outgoing.some(
    ({ id, state, leftAt }) => id === submission?.id && state !== 'accepted' && !leftAt,
  )
  const isThere = visible.some(({ request_id }) => request_id === submission?.id)
  const active = runs.filter(activeRun)
  const atWork = active.filter(({ status }) => status === 'running' || status === 'queued')
  const run = mainActivityRun(active.filter(({ status }) => status === 'running')) ?? mainActivityRun(active)

  const typingStart = stream.isLoading ? stream.typing : null
  const startedAt = typingStart && (!run || run.id === typingStart.run) ? typingStart.startedAt : null
  const typing = useTypingIndicator(
    bot.id,
    stream.isLoading || (!stream.finished && atWork.length > 0),
    startedAt,
    visible,
    submission?.bot === bot.id && isThere && !waits ? submission : null,
    Boolean(bot.busy),
  )
  const { activity } = stream
  return { typing, activityLabel: activity === 'thinking' ? '' : (activity ?? '') }
}
