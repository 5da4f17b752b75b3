/*
 * Renders one message of an exchange as Markdown, with its sender's avatar and label. The content
 * is first turned into plain Markdown text, then each link goes through two steps: the URL check
 * leaves references as they are and cleans other addresses, and `Link` decides by the same parser
 * how to show them. References open through `onOpen`, other links outside the app.
 */
import { memo, type ReactNode } from 'react'
import { defaultUrlTransform } from 'react-markdown'
import { toast } from 'sonner'
import { parseReference } from '#common/message-text/references.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ExchangeMessage } from '#common/records/exchange-message.ts'
import type { Reference } from '#common/records/references.ts'
import { avatarColors } from '#renderer/data/avatar-colors.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { Markdown } from '#renderer/kit/markdown.ts'
import '#renderer/kit/editors/notes-typography.css'
import { keepLineBreaks } from '../references/keep-line-breaks.ts'
import { MessageReference } from '../references/message-reference.tsx'
import { picturesAsLinks } from '../references/pictures-as-links.ts'
import { exchangeText } from './exchange-text.ts'
import './exchange-entry.css'

/**
 * What a reference needs besides its own address; it is handed through from the entry to each
 * link.
 */
type LinkSurroundings = {
  bots: readonly Bot[]
  onOpen: (reference: Reference) => void
}

type ExchangeEntryProps = LinkSurroundings & {
  message: ExchangeMessage
  /** The message before it is the same bot's. */
  isJoined: boolean
  /** So is the next. */
  isFollowed: boolean
}

/**
 * Made once, so that every render passes the same list.
 */
const plugins = [picturesAsLinks, keepLineBreaks]

/**
 * An empty title counts as none. The view also compares these labels to tell whether one sender
 * goes on, so two subagents of a bot with different titles are not joined.
 */
export function senderLabel({ session_kind, session_title, sender_name }: ExchangeMessage) {
  return session_kind === 'worker' ? session_title || t('Subagent') : sender_name
}

/** One message between two bots. */
export const ExchangeEntry = memo(function ExchangeEntry({
  message,
  isJoined,
  isFollowed,
  bots,
  onOpen,
}: ExchangeEntryProps) {
  const { from_bot, sender_name, sender_color } = message
  // A sender that is not in `bots` still gets an avatar from the name and color in the message.
  const bot = bots.find(({ id }) => id === from_bot) ?? { name: sender_name, color: sender_color }
  return (
    <article
      className="exchange-entry"
      data-joined={isJoined || undefined}
      data-followed={isFollowed || undefined}
      style={{ '--sender-color': avatarColors(sender_color).background }}
    >
      <Avatar bot={bot} />
      <p className="sender">{senderLabel(message)}</p>
      <div className="body formatted-text">
        <Markdown
          remarkPlugins={plugins}
          urlTransform={(href) => (parseReference(href) ? href : defaultUrlTransform(href))}
          components={{
            // `href` may be missing, but the parser is given a string.
            a: ({ href = '', children }) => (
              <Link href={href} bots={bots} onOpen={onOpen}>
                {children}
              </Link>
            ),
          }}
        >
          {exchangeText(message.content)}
        </Markdown>
      </div>
    </article>
  )
})

function Link({
  href,
  children,
  ...surroundings
}: LinkSurroundings & { href: string; children?: ReactNode }) {
  // The reference has to be recognized here again, since the URL check passes on only the text of
  // the address.
  const reference = parseReference(href)
  if (reference) {
    return (
      <MessageReference reference={reference} {...surroundings}>
        {children}
      </MessageReference>
    )
  }
  return (
    <a
      href={href || undefined}
      onClick={(event) => {
        // Holds back the browser's own navigation, which would leave the app's page. With an empty
        // address the click does nothing more.
        event.preventDefault()
        // The click cannot await the opening, so a failure is told in a toast.
        if (href) openExternal(href).catch((error: Error) => toast.error(error.message))
      }}
    >
      {children}
    </a>
  )
}
