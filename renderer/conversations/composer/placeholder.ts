import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Reference } from '#common/records/references.ts'
import type { Place } from '#renderer/app/place.ts'
import { t } from '#renderer/data/texts.ts'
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

/** Whether a question of the bot still waits for the user, who has written nothing since. */
function hasOpenQuestion(messages: readonly ChatMessage[]) {
  const latest = messages.findLastIndex(({ role }) => role === 'user')
  return messages.slice(latest + 1).some(({ kind }) => kind === 'question')
}

/** The same with references in the draft: it asks about these, and without any for `fallback`. */
export function composerPlaceholder(references: readonly Reference[], fallback: string) {
  const count = (kind: Reference['kind']) =>
    new Set(references.filter((reference) => reference.kind === kind).map(({ id }) => id)).size
  const meetings = count('meeting')
  const actions = count('action-item')
  if (meetings && actions) return t('Ask about this meeting context…')
  if (meetings) return meetings === 1 ? t('Ask about this meeting…') : t('Ask about these meetings…')
  if (actions) return actions === 1 ? t('Ask about this action…') : t('Ask about these actions…')
  return fallback
}
