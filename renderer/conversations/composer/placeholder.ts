import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Place } from '#renderer/app/place.ts'
import { t } from '#renderer/data/texts.ts'
import { questionMovedOn } from '../questions/question-moved-on.ts'
import { isInLibrary } from '../state.ts'

type Surroundings = {
  bot: Bot
  visible: readonly ChatMessage[]
  reply: ChatMessage | null
  hasFiles: boolean
}

/** What the empty composer asks for. */
export function placeholderFor(place: Place, { bot, visible, reply, hasFiles }: Surroundings) {
  if (isInLibrary(place)) {
    if (place.section === 'meetings') return t('Ask about your meetings…')
    return place.section === 'action-items' ? t('Ask about your actions…') : t('Message AI team…')
  }
  if (reply) return t('Reply…')
  if (hasFiles) return t('Add a message, or hit send')
  return hasOpenQuestion(visible) ? t('Type your own answer') : t('Message {{v0}}…', { v0: bot.name })
}

/** Whether a question of the bot still waits for the user. */
function hasOpenQuestion(messages: readonly ChatMessage[]) {
  return messages.some(
    ({ id, kind }) =>
      kind === 'question' &&
      !messages.some(({ role, reply_to }) => role === 'user' && reply_to === id) &&
      !questionMovedOn(messages, id),
  )
}
