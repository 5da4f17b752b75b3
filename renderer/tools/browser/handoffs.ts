import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

/** Whether a bot's request for help in its browser waits for an answer. */
export const isPending = ({ data }: ChatMessage) => data.status === 'pending'

/**
 * The request that waits for an answer now, and whether the one before has got its own: then the bot goes on and needs
 * its browser.
 */
export function nextHandoff(handoffs: readonly ChatMessage[], before: ChatMessage | undefined) {
  return {
    handoff: handoffs.find(isPending),
    isAnswered: handoffs.some((message) => message.id === before?.id && !isPending(message)),
  }
}

/** Tells a bot that asked for nothing that its user is done. However often that has to be tried, the bot goes on once. */
export function createDone(bot: string, api: Api) {
  let request_id = crypto.randomUUID()
  return async () => {
    const limit = { timeoutMs: timeLimits.browser }
    await api(requestPath('bots', bot, 'browser-done'), 'POST', { request_id }, limit)
    request_id = crypto.randomUUID()
  }
}
