import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from '#renderer/data/account.ts'
import { browserControl } from '#renderer/data/browser-control.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

export type HandoffAnswer = 'done' | 'skipped'

/** Gives the browser back to the bot and tells it whether the user did the step. Returns the message as it is then. */
export async function finishBrowserHandoff(
  botId: string,
  message: ChatMessage,
  answer: HandoffAnswer,
): Promise<ChatMessage> {
  const { api } = account()
  // A view that stays large can be closed by hand; the bot waits for the answer.
  await desktop?.setBrowserExpanded?.(false).catch(() => {})
  await browserControl().releaseAnywhere(botId)
  const { status } = await api<{ status: HandoffAnswer }>(
    requestPath('bots', botId, 'browser-handoffs', message.data.handoff_id ?? ''),
    'POST',
    { status: answer },
    { timeoutMs: timeLimits.browser },
  )
  return { ...message, data: { ...message.data, status } }
}
