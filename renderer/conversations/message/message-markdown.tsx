import { memo, type ReactNode } from 'react'
import { parsePersonReference, parseReferenceGroup } from '#common/message-text/reference-groups.ts'
import { parseReference } from '#common/message-text/references.ts'
import { app } from '#renderer/app/app.ts'
import { account, perAccount } from '#renderer/data/account.ts'
import { bots, selectBots, useBots } from '#renderer/data/bots.ts'
import { peekChat } from '#renderer/data/chat-history.ts'
import { apiBase } from '#renderer/data/client.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t } from '#renderer/data/texts.ts'
import { type Components, Markdown } from '#renderer/kit/markdown.ts'
import { attachmentForLink } from '../attachments/attachment.ts'
import { messageFiles } from '../attachments/message-files.ts'
import { useLatestConversation } from '../conversation/conversation-data.tsx'
import { GroupedReference } from '../references/grouped-reference.tsx'
import { keepLineBreaks } from '../references/keep-line-breaks.ts'
import { keepReferences } from '../references/keep-references.ts'
import { MessageReference } from '../references/message-reference.tsx'
import { PersonReference } from '../references/person-reference.tsx'
import { picturesAsLinks } from '../references/pictures-as-links.ts'
import { createRenderedTexts } from './rendered-texts.ts'
import '#renderer/kit/editors/notes-typography.css'

const plugins = [picturesAsLinks, keepLineBreaks]
const components: Components = {
  a: ({ href, children }) => <MessageLink href={href}>{children}</MessageLink>,
  // A wide table scrolls by itself.
  table: ({ children }) => (
    <div className="tableWrapper">
      <table>{children}</table>
    </div>
  ),
  td: ({ node, children, ...cell }) => (
    <td {...cell} className={isSentence(children) ? 'sentence' : undefined}>
      {children}
    </td>
  ),
}

const isSentence = (content: ReactNode) =>
  [content]
    .flat()
    .reduce((length: number, part) => length + (typeof part === 'string' ? part.length : 0), 0) > 30

/** Reading markdown is the costly part of a transcript, so it happens once for each text. */
const renderedTexts = perAccount(() =>
  createRenderedTexts((children) =>
    Markdown({ children, components, remarkPlugins: plugins, urlTransform: keepReferences }),
  ),
)

/**
 * Reads the conversation that the app opens on while the gates are still asked, so that its first frame needn't wait
 * for that.
 */
export async function readAhead() {
  const { id } = account()
  const bot = await bots().openingBot()
  const page = bot && peekChat(`${apiBase()}:${id}:${bot.id}`)
  const read = renderedTexts()
  for (const [index, { content }] of (page?.messages ?? []).entries()) {
    read(content)
    // Now and then it is the gates' answers' turn. More often, and the browser would hold back each further timer.
    if (index % 10 === 9) await new Promise((resolve) => setTimeout(resolve))
  }
}

/** A message's text. */
export const MessageMarkdown = memo(function MessageMarkdown({ content }: { content: string }) {
  return (
    <div className="formatted-text" dir="auto">
      {renderedTexts()(content)}
    </div>
  )
})

function MessageLink({ href = '', children }: { href?: string; children?: ReactNode }) {
  const known = useBots(selectBots)
  const { openReference, set } = app()
  const person = parsePersonReference(href)
  if (person) {
    return <PersonReference id={person}>{children}</PersonReference>
  }
  const group = parseReferenceGroup(href)
  if (group) {
    return (
      <GroupedReference
        group={group}
        onOpen={(referenceGroup) => set({ referenceGroup })}
        onItem={openReference}
      >
        {children}
      </GroupedReference>
    )
  }
  const reference = parseReference(href)
  if (reference) {
    return (
      <MessageReference reference={reference} bots={known} onOpen={openReference}>
        {children}
      </MessageReference>
    )
  }
  return <OutsideLink href={href}>{children}</OutsideLink>
}

/** The page itself never navigates: a file of the conversation opens in front of it, the rest outside. */
function OutsideLink({ href, children }: { href: string; children?: ReactNode }) {
  const latest = useLatestConversation()
  return (
    <a
      href={href}
      rel="noreferrer"
      onClick={(event) => {
        event.preventDefault()
        if (!href) return
        if (href.startsWith('#')) return showInMessage(event.currentTarget, href)
        const file = attachmentForLink(href, latest().messages.flatMap(messageFiles))
        if (file) app().set({ searchFile: file })
        // A file that the bot hasn't sent. The browser would look for it beside the app.
        else if (!URL.canParse(href) && !href.startsWith('//'))
          app().showError(t('Could not load this file.'))
        else openExternal(href).catch(app().fail)
      }}
    >
      {children}
    </a>
  )
}

/** Footnotes and the way back from them. Their ids repeat from message to message. */
function showInMessage(link: Element, href: string) {
  const target = link.closest('.formatted-text')?.querySelector(`[id="${CSS.escape(href.slice(1))}"]`)
  target?.scrollIntoView({ block: 'nearest' })
}
