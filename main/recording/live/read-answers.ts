import type { LiveMeetingState } from '#bridge/contract.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { Api } from './meeting-requests.ts'

/**
 * Marks the bot's conversation as read once its user has seen the answers here, unless the bot has written something
 * else meanwhile: the service only knows conversations that are read as a whole.
 */
export function createAnswerReading(api: Api, state: Readonly<LiveMeetingState>) {
  let newest: string | undefined

  async function markRead(bot: string) {
    const [found] = (await api(`/bots?ids=${encodeURIComponent(bot)}`)) as Bot[]
    if (!found?.unread) return
    const messages = (await api(requestPath('bots', bot, 'messages'))) as ChatMessage[]
    const unread = messages.filter(({ role }) => role === 'assistant').slice(-found.unread)
    if (unread.every(({ id }) => state.replies.some((reply) => reply.id === id)))
      await api(requestPath('bots', bot, 'read'), { method: 'POST' })
  }

  return async function readAnswers(bot: string) {
    const last = state.replies.at(-1)?.id
    if (!last || last === newest) return
    newest = last
    // The conversation stays unread until the next answer, or until it is opened.
    await markRead(bot).catch(() => {})
  }
}
