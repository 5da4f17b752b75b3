import type { Editor, JSONContent } from '@tiptap/core'

/** The plain editor's document: one paragraph with a line break wherever the text has one. */
export function plainContent(text: string): JSONContent {
  const lines = text.split(/\r?\n/)
  const content = lines.flatMap((line, index) => [
    ...(index ? [{ type: 'hardBreak' }] : []),
    ...(line ? [{ type: 'text', text: line }] : []),
  ])
  return { type: 'doc', content: [{ type: 'paragraph', content }] }
}

/** Reads back what `plainContent` put in. */
export function readPlainText(editor: Editor) {
  return editor.getText({ blockSeparator: '\n', textSerializers: { hardBreak: () => '\n' } })
}
