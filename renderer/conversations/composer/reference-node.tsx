/*
 * Defines the editor's inline node for a reference and draws it as a React button. The node's
 * attributes are turned back into a reference by `referenceOf`, both for plain text and for the
 * chip, and a click hands that reference to the `onOpen` option.
 */
import { Node } from '@tiptap/core'
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from '@tiptap/react'
import { referenceText } from '#common/message-text/references.ts'
import type { Reference } from '#common/records/references.ts'
import { t } from '#renderer/data/texts.ts'
import { ReferenceContent } from '../references/reference-content.tsx'
import { referenceOf } from './composer-document.ts'

type Options = { onOpen: (reference: Reference) => void }

/** A chip in the text that stands for a bot, a meeting or an action item. The caret steps over it as over a letter. */
export const ReferenceNode = Node.create<Options>({
  name: 'reference',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,

  // Does nothing by default, so the node also works in an editor that doesn't configure it.
  addOptions: () => ({ onOpen: () => {} }),
  addAttributes: () => ({
    kind: { default: 'meeting' },
    id: { default: '' },
    title: { default: '' },
    source: { default: '' },
    meetingId: { default: '' },
  }),
  renderHTML: ({ node }) => ['span', { 'data-reference': node.attrs.id }, node.attrs.title],
  renderText: ({ node }) => referenceText(referenceOf(node)),
  // Stopping all events keeps the editor from handling what happens inside the chip, which leaves
  // clicks to its button.
  addNodeView: () => ReactNodeViewRenderer(ReferenceChip, { as: 'span', stopEvent: () => true }),
})

function ReferenceChip({ node, extension }: NodeViewProps) {
  const reference = referenceOf(node)
  // Shortens the kind for the spoken label, as in "Open action: …"; other kinds are used as they
  // are.
  const kind = reference.kind === 'action-item' ? 'action' : reference.kind
  return (
    <NodeViewWrapper as="span">
      <button
        type="button"
        className="reference-chip"
        title={reference.title}
        aria-label={t('Open {{v0}}: {{v1}}', { v0: kind, v1: reference.title })}
        // The caret stays where it is.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => (extension.options as Options).onOpen(reference)}
      >
        <ReferenceContent reference={reference} />
      </button>
    </NodeViewWrapper>
  )
}
