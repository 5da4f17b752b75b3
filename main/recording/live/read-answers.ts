import type { LiveMeetingState } from '#bridge/contract.ts'
import { backoff } from '#common/backoff.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { Clock } from '../../clock.ts'
import type { Api } from './meeting-requests.ts'

/**
 * Marks the bot's conversation as read once its user has seen the answers here, unless the bot has written something
 * else meanwhile: the service only knows conversations that are read as a whole.
 */
export function createAnswerReading({
  api,
  clock,
  state,
}: {
  api: Api
  clock: Clock
  state: Readonly<LiveMeetingState>
}) {
  let newest: string | undefined
  /** The answers that were seen last. What is said of earlier ones doesn't matter any more. */
  let lastSeen: ReadonlySet<string> | undefined
  let stopRetry = () => {}

  async function markRead(bot: string, seen: ReadonlySet<string>) {
    const [found] = (await api(`/bots?ids=${encodeURIComponent(bot)}`)) as Bot[]
    if (!found?.unread) return
    const path = `${requestPath('bots', bot, 'messages')}?page=true&limit=50`
    const answer = (await api(path)) as ChatPage | ChatMessage[]
    const messages = Array.isArray(answer) ? answer : answer.messages
    const unread = messages.filter(({ role }) => role === 'assistant').slice(-found.unread)
    if (unread.every(({ id }) => seen.has(id)))
      await api(requestPath('bots', bot, 'read'), { method: 'POST' })
  }

  async function attempt(bot: string, seen: ReadonlySet<string>, failures = 0) {
    try {
      await markRead(bot, seen)
    } catch {
      if (seen === lastSeen)
        stopRetry = clock.after(backoff(failures), () => void attempt(bot, seen, failures + 1))
    }
  }

  return {
    /** Its user sees what has been answered so far. */
    see(bot: string) {
      const last = state.replies.at(-1)?.id
      if (!last || last === newest) return
      newest = last
      stopRetry()
      lastSeen = new Set(state.replies.map(({ id }) => id))
      void attempt(bot, lastSeen)
    },
    stop() {
      lastSeen = undefined
      stopRetry()
    },
  }
}
