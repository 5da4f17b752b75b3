import {
  type AnyExtension,
  Extension,
  type Extensions,
  type JSONContent,
  type Mark,
  type MarkdownParseHelpers,
  type MarkdownRendererHelpers,
  type MarkdownToken,
  markInputRule,
  markPasteRule,
  type RenderContext,
} from '@tiptap/core'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { Placeholder } from '@tiptap/extensions'
import { Markdown } from '@tiptap/markdown'
import StarterKit, { type StarterKitOptions } from '@tiptap/starter-kit'
import { Checklist, ListItem, ListReader, OrderedList, standardReader, Task } from './notes-lists.ts'

type PlaceholderText = string | (() => string)

/** How notes are read from markdown. */
export const markedOptions = { gfm: true, tokenizer: new ListReader() }

/** What notes are made of: headings, marks, lists, checklists, tables, read from and written as markdown. */
export function notesExtensions(placeholder: PlaceholderText): Extensions {
  return [
    FaithfulStarterKit.configure({
      heading: { levels: [1, 2, 3] },
      link: { openOnClick: false, shouldAutoLink: isAddress },
    }),
    Placeholder.configure({ placeholder }),
    CompactTable.configure({ resizable: false, renderWrapper: true }),
    TableRow,
    TableHeader,
    TableCell,
    Checklist,
    Task.configure({
      nested: true,
      a11y: { checkboxLabel: ({ firstChild }) => firstChild?.textContent ?? '' },
    }),
    Markdown.configure({ markedOptions }),
  ]
}

/** A file like "plan.md" is none, nor are two sentences without a blank between them: "Done.It". */
const isAddress = (text: string) => /^(?:https?:\/\/|www\.)|@/i.test(text)

/** Paragraphs of text and line breaks, nothing else. */
export function plainExtensions(placeholder: PlaceholderText): Extensions {
  return [StarterKit.configure(plainFeatures), NewLine, Placeholder.configure({ placeholder })]
}

/** A passage of a transcript stands in the middle of a line, where another paragraph would be none. */
const NewLine = Extension.create({
  name: 'newLine',
  addKeyboardShortcuts() {
    return { Enter: () => this.editor.chain().setHardBreak().scrollIntoView().run() }
  },
})

const plainFeatures: Partial<StarterKitOptions> = {
  bold: false,
  italic: false,
  underline: false,
  strike: false,
  code: false,
  codeBlock: false,
  heading: false,
  blockquote: false,
  bulletList: false,
  orderedList: false,
  listItem: false,
  listKeymap: false,
  horizontalRule: false,
  link: false,
  trailingNode: false,
}

/** What would begin a heading, a list or a rule at the start of a line. */
const blockStart =
  /^( {0,3})(#{1,6}(?=\s|$)|[-+](?=\s|$)|-(?=[- ]+$)|=+(?= *$))|^( {0,3}\d{1,9})([.)])(?=\s|$)/gm

/** The starter kit with the gaps in its markdown closed. */
const FaithfulStarterKit = StarterKit.extend({
  addExtensions() {
    const faithful: Record<string, (extension: AnyExtension) => AnyExtension> = {
      paragraph: Paragraph,
      heading: Heading,
      orderedList: OrderedList,
      listItem: ListItem,
      codeBlock: CodeBlock,
      horizontalRule: Rule,
      italic: Italic,
      link: Link,
    }
    return (this.parent?.() ?? []).map((extension) => faithful[extension.name]?.(extension) ?? extension)
  },
})

const isInItem = ({ parentType }: RenderContext) => parentType === 'listItem' || parentType === 'taskItem'

/** What begins like a heading, a list or, with a fourth blank, like code stays a text. */
const Paragraph = (paragraph: AnyExtension) =>
  paragraph.extend({
    renderMarkdown(node: JSONContent, helpers: MarkdownRendererHelpers, context: RenderContext) {
      const written: string = this.parent?.(node, helpers, context) ?? ''
      return written
        .replace(/^(?: {4}|\t)[ \t]*/, '   ')
        .replace(blockStart, (_, indent, mark, number, dot) =>
          mark ? `${indent}\\${mark}` : `${number}\\${dot}`,
        )
    },
  })

/** Nobody can make a deeper heading here, but a text that has some keeps them. */
const Heading = (heading: AnyExtension) =>
  heading.extend({
    parseMarkdown: ({ depth = 1, tokens = [] }: MarkdownToken, helpers: MarkdownParseHelpers) =>
      helpers.createNode('heading', { level: depth }, helpers.parseInline(tokens)),
    renderMarkdown(node: JSONContent, helpers: MarkdownRendererHelpers) {
      // It ends with its line, and a mark like those at its beginning would end it, too.
      const text = helpers.renderChildren(node.content ?? []).replaceAll('  \n', '<br>')
      return `${'#'.repeat(node.attrs?.level ?? 1)} ${text.replace(/((?:^|\s)#*)#$/, '$1\\#')}`
    },
    renderHTML: ({ node, HTMLAttributes }: NodeMarkup) => [`h${node.attrs.level}`, HTMLAttributes, 0],
  })

type NodeMarkup = { node: { attrs: { level: number } }; HTMLAttributes: Record<string, unknown> }

/** Written without the blank lines around it, which would add up. */
const CompactTable = Table.extend({
  markdownTokenizer: standardReader('table'),
  renderMarkdown(node, helpers, context) {
    // Of a list or a table in a cell it would write the parts alone, and lose words.
    const renderChildren: typeof helpers.renderChildren = (nodes, separator) =>
      helpers.renderChildren([nodes].flat(), separator)
    return this.parent?.(squareTable(node), { ...helpers, renderChildren }, context).trim() ?? ''
  },
})

/** Markdown knows no joined cells, and no table without a header: its first row becomes that. */
function squareTable({ content: rows = [], ...table }: JSONContent): JSONContent {
  const square: JSONContent[][] = rows.map(() => [])
  rows.forEach(({ content: cells = [] }, top) => {
    let column = 0
    for (const cell of cells) {
      while (square[top]?.[column]) column++
      const { colspan = 1, rowspan = 1 } = cell.attrs ?? {}
      for (const row of square.slice(top, top + rowspan)) {
        for (let each = column; each < column + colspan; each++) row[each] = { type: cell.type }
      }
      square[top]?.splice(column, 1, top ? cell : { ...cell, type: 'tableHeader' })
    }
  })
  return { ...table, content: square.map((content) => ({ type: 'tableRow', content })) }
}

/** Its fence is longer than any in the code, which would end it. */
const CodeBlock = (codeBlock: AnyExtension) =>
  codeBlock.extend({
    renderMarkdown(node: JSONContent, helpers: MarkdownRendererHelpers, context: RenderContext) {
      const written: string = this.parent?.(node, helpers, context) ?? ''
      const fences = written.slice(3, -3).match(/`{3,}/g) ?? []
      const more = '`'.repeat(Math.max(2, ...fences.map(({ length }) => length)) - 2)
      return more + written + more
    },
  })

/** Right below an item's text, dashes would make a heading of that. */
const Rule = (rule: AnyExtension) =>
  rule.extend({
    renderMarkdown: (_: JSONContent, __: MarkdownRendererHelpers, context: RenderContext) =>
      isInItem(context) ? '***' : '---',
  })

/** Without the classes of the page that it was copied from: one of ours would lay it over the whole window. */
const Link = (link: AnyExtension) =>
  link.extend({
    addAttributes(this: { parent?: () => Record<string, unknown> }) {
      const { class: _, ...attributes } = this.parent?.() ?? {}
      return attributes
    },
  })

/** "*so*" and "_so_", but not the signs of "5 * 3 * 2". */
const italicTexts = [/(?:^|\s)(\*((?!\s)[^*]*[^*\s])\*)/, /(?:^|\s)(_((?!\s)[^_]*[^_\s])_)/]

/** Between two signs of which one is chosen where it is written. */
const Italic = (italic: AnyExtension) =>
  (italic as Mark).extend({
    addInputRules() {
      return italicTexts.map(({ source }) =>
        markInputRule({ find: new RegExp(`${source}$`), type: this.type }),
      )
    },
    addPasteRules() {
      return italicTexts.map((text) => markPasteRule({ find: new RegExp(text, 'g'), type: this.type }))
    },
    renderMarkdown(node: JSONContent, helpers: MarkdownRendererHelpers) {
      const { sign = '*' } = node.attrs ?? {}
      return `${sign}${helpers.renderChildren(node)}${sign}`
    },
  })
