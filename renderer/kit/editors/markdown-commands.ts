/*
 * Maps the toolbar's item ids to their texts, icon and action, so that the bar and its overflow
 * menu can draw from one table. Text formats borrow icon and action from `formats`, while the
 * table commands build theirs here. An action opens a chain with `changeAtCaret`, adds its step
 * and ends with `run()`; without that last call the chain would change nothing.
 */
import type { Editor } from '@tiptap/core'
import {
  BetweenHorizontalStart,
  BetweenVerticalStart,
  FoldHorizontal,
  FoldVertical,
  Link,
  type LucideIcon,
  Table,
  Trash2,
} from 'lucide-react'
import type { TextKey } from '#common/texts.ts'
import { changeAtCaret, formats } from './formatting.ts'
import type { ToolbarItemId } from './markdown-toolbar-items.ts'

type Command = {
  /** The tooltip in the bar and the label in the menu. */
  texts: [TextKey, TextKey]
  icon: LucideIcon
  /** Missing where the toolbar asks for more first. */
  run?: (editor: Editor) => void
}

/**
 * The two `run` calls differ: the one from `formats` adds its step to the chain and returns it,
 * the last one carries the chain out.
 */
const format = (name: keyof typeof formats, ...texts: [TextKey, TextKey]): Command => ({
  texts,
  icon: formats[name].icon,
  run: (editor) => formats[name].run(changeAtCaret(editor)).run(),
})

/**
 * Headings and separators have no command here. Any other id added to the toolbar items must get
 * an entry below, or the record no longer compiles.
 */
type CommandId = Exclude<ToolbarItemId, 'heading' | `sep${number}`>

/** What the markdown toolbar's buttons do, by their place in it. */
export const markdownCommands: Record<CommandId, Command> = {
  undo: format('undo', 'Undo (Ctrl+Z)', 'Undo'),
  redo: format('redo', 'Redo (Ctrl+Shift+Z)', 'Redo'),
  bold: format('bold', 'Bold (Ctrl+B)', 'Bold'),
  italic: format('italic', 'Italic (Ctrl+I)', 'Italic'),
  underline: format('underline', 'Underline (Ctrl+U)', 'Underline'),
  strike: format('strike', 'Strikethrough', 'Strikethrough'),
  code: format('code', 'Inline code (Ctrl+E)', 'Inline Code'),
  bulletList: format('bulletList', 'Bullet list', 'Bullet List'),
  orderedList: format('orderedList', 'Numbered list', 'Numbered List'),
  blockquote: format('blockquote', 'Blockquote', 'Blockquote'),
  codeBlock: format('codeBlock', 'Code block', 'Code Block'),
  horizontalRule: format('horizontalRule', 'Horizontal rule', 'Horizontal Rule'),
  link: { texts: ['Insert link (Ctrl+K)', 'Insert Link'], icon: Link },
  table: {
    texts: ['Insert table', 'Insert Table'],
    icon: Table,
    // The header is one of the three rows, which leaves two for the body.
    run: (editor) => changeAtCaret(editor).insertTable({ rows: 3, cols: 3, withHeaderRow: true }).run(),
  },
  addColumnBefore: {
    texts: ['Insert column left', 'Insert Column Left'],
    icon: BetweenVerticalStart,
    run: (editor) => changeAtCaret(editor).addColumnBefore().run(),
  },
  addRowBefore: {
    texts: ['Insert row above', 'Insert Row Above'],
    icon: BetweenHorizontalStart,
    run: (editor) => changeAtCaret(editor).addRowBefore().run(),
  },
  deleteColumn: {
    texts: ['Delete column', 'Delete Column'],
    icon: FoldHorizontal,
    run: (editor) => changeAtCaret(editor).deleteColumn().run(),
  },
  deleteRow: {
    texts: ['Delete row', 'Delete Row'],
    icon: FoldVertical,
    run: (editor) => changeAtCaret(editor).deleteRow().run(),
  },
  deleteTable: {
    texts: ['Delete table', 'Delete Table'],
    icon: Trash2,
    // Deleting a row or a column does nothing when the selection spans all of them, so a table's
    // last row or column goes only with the table.
    run: (editor) => changeAtCaret(editor).deleteTable().run(),
  },
}
