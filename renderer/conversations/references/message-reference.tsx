import type { ReactNode } from 'react'
import type { Bot } from '#common/records/bot.ts'
import type { Reference } from '#common/records/references.ts'
import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { ReferenceContent } from './reference-content.tsx'
import { textLabel } from './text-label.ts'

type MessageReferenceProps = {
  reference: Reference
  bots: readonly Pick<Bot, 'id' | 'name'>[]
  /** The link's own text, for what is no longer there. */
  children?: ReactNode
  /** Gets the reference with the item's current title. */
  onOpen: (reference: Reference) => void
}

/** A link to a meeting, an action item or a bot, with the name that the item has now. */
export function MessageReference({ reference, bots, children, onOpen }: MessageReferenceProps) {
  const { kind, id } = reference
  const actions = useLibraryResource(kind === 'action-item' ? library.actions : null, true)
  const currentTitle =
    kind === 'bot'
      ? bots.find((bot) => bot.id === id)?.name
      : actions.data?.find((action) => action.id === id)?.content
  const title = currentTitle || reference.title || textLabel(children)
  const resolved = { ...reference, title }
  return (
    <a
      className="reference-chip"
      href={`${kind}:${id}`}
      title={title}
      onClick={(event) => {
        event.preventDefault()
        onOpen(resolved)
      }}
    >
      <ReferenceContent reference={resolved} />
    </a>
  )
}
