import type { ActionItem } from '#common/records/action-item.ts'
import type { Bot } from '#common/records/bot.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Reference } from '#common/records/references.ts'
import { t } from '#renderer/data/texts.ts'

/** The shell's request to open a menu at a place of the window; a new nonce opens it again. */
export type ComposerPicker = { kind: '@' | '#'; left: number; top: number; nonce: number }

/** What "@" (bots) or "#" (meetings and actions) offers. */
export type ComposerMenu = {
  kind: '@' | '#'
  query: string
  /** Opened by a button, at this place, with a search field of its own. Otherwise it follows the caret. */
  place?: { left: number; top: number }
}

export type MenuOption = Reference & { bot?: Bot; heldAt?: string }

/** Stands for a chip in the text before the caret. */
export const chipCharacter = '\ufffc'

/** Reads the menu that the text before the caret asks for. A query may hold spaces, as names do, but not begin with one. */
export function typedMenu(textBeforeCaret: string, allowBotMentions: boolean): ComposerMenu | null {
  const [, kind, query = ''] = /(?:^|\s)([@#])((?!\s)[^@#\n\ufffc]*)$/.exec(textBeforeCaret) ?? []
  if (kind === '#' || (kind === '@' && allowBotMentions)) return { kind, query }
  return null
}

export function botOptions(bots: readonly Bot[], query: string): MenuOption[] {
  return bots
    .filter(({ hidden, name }) => !hidden && matches(name, query))
    .map((bot) => ({ kind: 'bot', id: bot.id, title: bot.name, source: '', meetingId: '', bot }))
}

/** All meetings and actions. Of those that share a title, as weekly meetings do, each tells its day. */
export function referenceOptions(
  meetings: readonly Meeting[] = [],
  actions: readonly ActionItem[] = [],
): MenuOption[] {
  const namesakes = Map.groupBy(meetings, ({ title }) => title)
  return [
    ...meetings.map(({ id, title, source = '', started_at }) => ({
      kind: 'meeting' as const,
      id,
      title: title || t('Untitled'),
      source,
      meetingId: '',
      heldAt: (namesakes.get(title)?.length ?? 0) > 1 ? started_at : undefined,
    })),
    ...actions.map(({ id, content, meeting_id = '' }) => ({
      kind: 'action-item' as const,
      id,
      title: content || t('Untitled'),
      source: '',
      meetingId: meeting_id ?? '',
    })),
  ]
}

export function matches(title: string, query: string) {
  return title.toLowerCase().includes(query.toLowerCase())
}
