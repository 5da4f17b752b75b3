import type { JSONContent } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { referenceParts, referenceText } from '#common/message-text/references.ts'
import type { Reference } from '#common/records/references.ts'
import { chipCharacter } from './composer-menu.ts'

/** A draft's text as the field holds it: a paragraph for each line, a chip for each reference link. */
export function draftDocument(text: string): JSONContent {
  return {
    type: 'doc',
    content: text.split(/\r\n|\n/).map((line) => ({
      type: 'paragraph',
      content: referenceParts(line).map((part) =>
        typeof part === 'string' ? { type: 'text', text: part } : { type: 'reference', attrs: part },
      ),
    })),
  }
}

/** What the field holds as the text that drafts and messages are made of. */
export function documentText(document: Node) {
  const lines: string[] = []
  document.forEach((line) => {
    lines.push(line.textBetween(0, line.content.size, '', (chip) => referenceText(referenceOf(chip))))
  })
  return lines.join('\n')
}

export function referenceOf({ attrs }: Node) {
  return attrs as Reference
}

/** Every chip with its place, in order. */
export function chipsOf(document: Node) {
  const chips: { reference: Reference; at: number }[] = []
  document.descendants((node, at) => {
    if (node.type.name === 'reference') chips.push({ reference: referenceOf(node), at })
  })
  return chips
}

/** The caret's line as far as the caret. */
export function textBefore(caret: { parent: Node; parentOffset: number }) {
  return caret.parent.textBetween(0, caret.parentOffset, '', chipCharacter)
}
