import type { Bot } from '#common/records/bot.ts'
import type { AppState } from './state.ts'

/** Where the composer writes to a recipient of the user's choice instead of one open conversation. */
export function isInLibrary({ section, referenceGroup }: Pick<AppState, 'section' | 'referenceGroup'>) {
  return Boolean(referenceGroup) || section !== 'bots'
}

/** Under which key the composer's text is kept: the library has one text for all of it. */
export function draftKeyOf(state: Pick<AppState, 'section' | 'referenceGroup' | 'selected'>) {
  return isInLibrary(state) ? 'library' : (state.selected ?? '')
}

/** The meetings and the actions share one phone composer. */
export function composerView({ section }: Pick<AppState, 'section'>) {
  return section === 'meetings' || section === 'action-items' ? 'library' : section
}

/** The bot that messages from the library go to unless another is chosen. */
export function findMainBot(bots: readonly Bot[]) {
  const visible = bots.filter(({ hidden }) => !hidden)
  const named = visible.find(({ name }) => name.toLocaleLowerCase() === 'korvel')
  const oldest = (first: Bot | undefined, bot: Bot) =>
    !first || (bot.created_at ?? '') < (first.created_at ?? '') ? bot : first
  return named ?? visible.reduce(oldest, undefined as Bot | undefined)
}

/** The bot whose conversation is what the user sees, if it is. */
export function conversationOnView(state: AppState) {
  const { section, modal, exchangePeer, selected } = state
  return section === 'bots' && !modal && !exchangePeer ? selected : null
}
