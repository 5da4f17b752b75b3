import type { MessageNotification } from '#bridge/contract.ts'
import { isFinalRefusal } from '#common/answer-error.ts'
import { notificationPreview } from '#common/message-text/notification-preview.ts'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { requestPath } from '#common/request-path.ts'
import { t } from '#renderer/data/texts.ts'

type Read = <Answer>(path: string) => Promise<Answer>
/** The message counts as announced once this resolves. */
export type NotificationSink = (notification: MessageNotification) => Promise<unknown>
type Context = {
  /** The bots as the caller knows them; may be out of date. */
  bots: () => readonly Bot[]
  /** Whether the user is looking at this bot's conversation right now. */
  viewed: (bot: string) => boolean
}
type Announcement = ThreadEvent & { bot_id: string }

const mostRemembered = 4_096

/** Announces each new message of a bot once, when it is complete and the user isn't looking at it anyway. */
export function createMessageNotifier(
  owner: string,
  read: Read,
  notify: NotificationSink,
  { bots, viewed }: Context,
) {
  let isClosed = false
  const pending = new Map<string, Announcement>()
  /** Messages that are done with, announced or not. */
  const seen = new Set<string>()
  const running = new Set<string>()
  /** Asked for again while they were running. */
  const dirty = new Set<string>()

  /** Takes every event of the live feed: each is also a reason to try again what couldn't be announced yet. */
  function event(event: ThreadEvent | null) {
    if (isClosed) return
    if (event && isAnnouncement(event)) {
      const key = `${event.bot_id}:${event.entity_id}`
      if (!seen.has(key)) pending.set(key, event)
    }
    for (const key of [...pending.keys()]) void deliver(key)
  }

  function isAnnouncement(event: ThreadEvent): event is Announcement {
    const { user_id, event_type, operation, bot_id } = event
    return user_id === owner && event_type === 'messages' && operation === 'INSERT' && Boolean(bot_id)
  }

  async function deliver(key: string) {
    const message = pending.get(key)
    if (isClosed || !message) return
    if (viewed(message.bot_id)) return settle(key)
    if (running.has(key)) return void dirty.add(key)
    running.add(key)
    try {
      if (await announce(key, message)) settle(key)
    } catch (error) {
      // What was deleted meanwhile is done with. Everything else stays pending: the next event tries again.
      if (isFinalRefusal(error)) settle(key)
    }
    running.delete(key)
    if (dirty.delete(key)) void deliver(key)
  }

  /** Whether the message is done with. */
  async function announce(key: string, { bot_id, entity_id }: Announcement) {
    const isBot = ({ id }: Bot) => id === bot_id
    const bot = bots().find(isBot) ?? (await read<Bot[]>('/bots')).find(isBot)
    if (!bot) return true
    const around = `${requestPath('bots', bot_id, 'messages')}?around=${encodeURIComponent(entity_id)}`
    const message = (await read<ChatMessage[]>(around)).find(({ id }) => id === entity_id)
    if (isClosed || seen.has(key) || message?.data.streaming) return false
    if (message && isWorthTelling(message)) {
      const { name, avatar, color } = bot
      const body = messagePreview(message)
      await notify({ owner, bot: bot_id, id: entity_id, title: name, body, avatar, color })
    }
    return true
  }

  function settle(key: string) {
    pending.delete(key)
    seen.add(key)
    const [oldest] = seen
    if (seen.size > mostRemembered && oldest !== undefined) seen.delete(oldest)
  }

  function close() {
    isClosed = true
    pending.clear()
  }

  return { event, close }
}

function isWorthTelling({ role, kind, data }: ChatMessage) {
  return role === 'assistant' && kind !== 'bot_exchange' && !data.silent
}

/** One line that tells what a message says. */
function messagePreview({ content, data }: Pick<ChatMessage, 'content' | 'data'>) {
  const text = plainTextPreview(content)
  return notificationPreview(text || (data.attachments?.length ? t('Sent an attachment') : t('New message')))
}
