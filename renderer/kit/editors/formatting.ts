import type { ChainedCommands, Editor } from '@tiptap/core'
import {
  Bold,
  Code,
  Italic,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Minus,
  Redo2,
  SquareCode,
  Strikethrough,
  TextQuote,
  Underline,
  Undo2,
} from 'lucide-react'

export const headingLevels = [1, 2, 3] as const

type Format = { icon: LucideIcon; run: (chain: ChainedCommands) => ChainedCommands }

/** What both toolbars offer. A format that can be switched on has the name of its mark or node. */
export const formats = {
  undo: { icon: Undo2, run: (chain) => chain.undo() },
  redo: { icon: Redo2, run: (chain) => chain.redo() },
  bold: { icon: Bold, run: (chain) => chain.toggleBold() },
  italic: { icon: Italic, run: (chain) => chain.toggleItalic() },
  underline: { icon: Underline, run: (chain) => chain.toggleUnderline() },
  strike: { icon: Strikethrough, run: (chain) => chain.toggleStrike() },
  code: { icon: Code, run: (chain) => chain.toggleCode() },
  bulletList: { icon: List, run: (chain) => chain.toggleBulletList() },
  orderedList: { icon: ListOrdered, run: (chain) => chain.toggleOrderedList() },
  taskList: { icon: ListTodo, run: (chain) => chain.toggleTaskList() },
  blockquote: { icon: TextQuote, run: (chain) => chain.toggleBlockquote() },
  codeBlock: { icon: SquareCode, run: (chain) => chain.toggleCodeBlock() },
  horizontalRule: { icon: Minus, run: (chain) => chain.setHorizontalRule() },
} satisfies Record<string, Format>

export type FormatName = keyof typeof formats

/**
 * Begins a change where the caret is. A chain that takes the focus itself does so at once on a phone, and what the
 * editor then tidies would come between the chain's steps.
 */
export function changeAtCaret(editor: Editor) {
  editor.view.focus()
  return editor.chain()
}

export const canUndo = (editor: Editor | null) => !!editor && editor.can().undo()
export const canRedo = (editor: Editor | null) => !!editor && editor.can().redo()

/** Whether a mark or node is active where the selection is. */
export function isButtonActive(editor: Editor | null, name: string, attributes?: { level: number }) {
  return !!editor && editor.isActive(name, attributes)
}

/** The heading level of the caret's block; undefined in any other block. */
export function headingLevel(editor: Editor | null) {
  return headingLevels.find((level) => isButtonActive(editor, 'heading', { level }))
}
