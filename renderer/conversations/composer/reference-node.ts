import { Node } from '@tiptap/core'
import { referenceText } from '#common/message-text/references.ts'
import type { Reference } from '#common/records/references.ts'
import { referenceOf } from './composer-document.ts'

type Options = {
  /** Draws a chip into its place in the text, until the returned function takes it out. */
  show: (place: HTMLElement, reference: Reference) => () => void
}

/** A chip in the text that stands for a bot, a meeting or an action item. The caret steps over it as over a letter. */
export const ReferenceNode = Node.create<Options>({
  name: 'reference',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,

  addOptions: () => ({ show: () => () => {} }),
  addAttributes: () => ({
    kind: { default: 'meeting' },
    id: { default: '' },
    title: { default: '' },
    source: { default: '' },
    meetingId: { default: '' },
  }),
  renderHTML: ({ node }) => ['span', { 'data-reference': node.attrs.id }, node.attrs.title],
  renderText: ({ node }) => referenceText(referenceOf(node)),
  addNodeView() {
    const { show } = this.options
    return ({ node }) => {
      const dom = document.createElement('span')
      // What happens on a chip is the chip's own business.
      return { dom, destroy: show(dom, referenceOf(node)), stopEvent: () => true, ignoreMutation: () => true }
    }
  },
})
