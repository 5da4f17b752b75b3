import type { ReactNode } from 'react'
import { parseReference } from '#common/message-text/references.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { type Components, Markdown } from '#renderer/kit/markdown.ts'
import { keepReferences } from './keep-references.ts'
import { ReferenceContent } from './reference-content.tsx'
import { textLabel } from './text-label.ts'

const blocks = ['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'li', 'th', 'td'] as const
const allowed = [...blocks, 'a', 'br', 'img', 'strong', 'em', 'del', 'code']

const components: Components = {
  ...Object.fromEntries(blocks.map((block) => [block, InlineBlock])),
  br: () => ' ',
  img: ({ alt }) => alt,
  a: LinkPreview,
}

/** One line of the message that another one replies to; without content that message is no longer known. */
export function ReplyPreview({ content }: { content?: string | null }) {
  useLocale()
  if (!content) return t('Earlier message')
  return (
    <Markdown
      components={components}
      urlTransform={keepReferences}
      allowedElements={allowed}
      unwrapDisallowed
      skipHtml
    >
      {content}
    </Markdown>
  )
}

/** Keeps the words of one block apart from the next one's on the same line. */
function InlineBlock({ children }: { children?: ReactNode }) {
  return <>{children} </>
}

function LinkPreview({ href = '', children }: { href?: string; children?: ReactNode }) {
  const reference = parseReference(href)
  if (!reference) return children
  return (
    <span className="reference-chip">
      <ReferenceContent reference={{ ...reference, title: textLabel(children) }} />
    </span>
  )
}
