import { readableFileName } from '#common/readable-file-name.ts'
import type { Attachment } from '#common/records/attachment.ts'
import type { Bot } from '#common/records/bot.ts'
import { t } from '#renderer/data/texts.ts'

/** Something the service found. */
export type SearchHit = {
  kind: 'conversation' | 'transcript' | 'notes' | 'action' | 'file'
  id: string
  title: string
  snippet: string
  bot_id?: string | null
  meeting_id?: string | null
  attachment?: Attachment | null
}

export type SearchIcon = 'bot' | 'conversation' | 'meeting' | 'action' | 'file' | 'settings' | 'apps'
export type Destination = 'meetings' | 'action-items' | 'settings' | 'plugins'

export type SearchRow = {
  key: string
  title: string
  description: string
  /** Says at the row's end what it is. */
  kind: string
  icon: SearchIcon
  unread: boolean
  avatarBot?: Bot
} & (
  | { bot: Bot; hit?: never; destination?: never }
  | { hit: SearchHit; bot?: never; destination?: never }
  | { destination: Destination; bot?: never; hit?: never }
)

const kinds = {
  conversation: { label: () => t('Conversation'), icon: 'conversation' },
  transcript: { label: () => t('Meeting transcript'), icon: 'meeting' },
  notes: { label: () => t('Meeting notes'), icon: 'meeting' },
  action: { label: () => t('Action'), icon: 'action' },
  file: { label: () => t('File'), icon: 'file' },
} satisfies Record<SearchHit['kind'], { label: () => string; icon: SearchIcon }>

const searchDestinations: {
  id: Destination
  title: () => string
  description: () => string
  icon: SearchIcon
}[] = [
  {
    id: 'meetings',
    title: () => t('Meetings'),
    description: () => t('Transcripts and notes'),
    icon: 'meeting',
  },
  {
    id: 'action-items',
    title: () => t('Actions'),
    description: () => t('Actions from your meetings'),
    icon: 'action',
  },
  { id: 'settings', title: () => t('Settings'), description: () => t('General settings'), icon: 'settings' },
  { id: 'plugins', title: () => t('Apps'), description: () => t('Connect apps'), icon: 'apps' },
]

export function searchTerm(query: string) {
  return query.trim().toLocaleLowerCase()
}

/** Where the text has what was searched for; -1 where it doesn't. */
export function placeOf(term: string, text: string) {
  return term ? text.toLowerCase().indexOf(term.toLowerCase()) : -1
}

/** The text from a few words before the match: further on in a long line, an ellipsis would hide it. */
export function excerpt(text: string, term: string, lead: number) {
  const at = placeOf(term, text)
  if (at <= lead) return text
  const space = text.indexOf(' ', at - lead - 1)
  return `…${text.slice(space < 0 || space >= at ? at - lead : space + 1)}`
}

type SearchRowsOptions = {
  bots: readonly Bot[]
  results: readonly SearchHit[]
  query: string
  /** Turns a bot's last message into one line of text. */
  preview: (markdown: string) => string
}

/** What a query lists: matching bots, then what the service found, then places of the app. */
export function globalSearchRows({ bots, results, query, preview }: SearchRowsOptions): SearchRow[] {
  const term = searchTerm(query)
  const matches = (...texts: (string | undefined)[]) =>
    texts
      .map((text) => text ?? '')
      .join(' ')
      .toLocaleLowerCase()
      .includes(term)
  const placeInName = ({ name }: Bot) => placeOf(term, name) + 1 || Number.POSITIVE_INFINITY
  return [
    ...bots
      .filter(({ name, description, label }) => matches(name, description, label))
      // "Ida" is somebody's name before it is a part of "candidates". Two without it in their names keep their order.
      .toSorted((one, other) => placeInName(one) - placeInName(other) || 0)
      .map((bot) => ({
        key: `bot:${bot.id}`,
        title: bot.name,
        description: bot.description || bot.label || preview(bot.preview ?? '') || t('New conversation'),
        kind: t('Bot'),
        icon: 'bot' as const,
        unread: bot.unread > 0,
        bot,
        avatarBot: bot,
      })),
    ...results.flatMap((hit) => {
      const kind = kinds[hit.kind]
      // A newer service may find what this version can't open.
      if (!kind) return []
      return {
        key: `${hit.kind}:${hit.id}`,
        title: hit.kind === 'file' ? readableFileName(hit.title) : hit.title,
        description: hit.snippet,
        kind: kind.label(),
        icon: kind.icon,
        unread: false,
        hit,
        avatarBot: hit.kind === 'conversation' ? bots.find(({ id }) => id === hit.bot_id) : undefined,
      }
    }),
    ...searchDestinations
      .filter(({ title, description }) => matches(title(), description()))
      .map(({ id, title, description, icon }) => ({
        key: id,
        title: title(),
        description: description(),
        kind: t('Open'),
        icon,
        unread: false,
        destination: id,
      })),
  ]
}
