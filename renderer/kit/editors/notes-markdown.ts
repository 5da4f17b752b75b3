import { type Editor, generateHTML, type JSONContent } from '@tiptap/core'
import { MarkdownManager } from '@tiptap/markdown'
import type { Node, Slice } from '@tiptap/pm/model'
import { isEndless } from '../endless-markdown.ts'
import { markedOptions, notesExtensions } from './notes-extensions.ts'
import { nestMarks } from './notes-marks.ts'

/** The parts of a document stay the same objects until somebody writes in them, so only those are read anew. */
const blocks = new WeakMap<Node, JSONContent>()
const writtenBlocks = new WeakMap<JSONContent, string>()

/** The editor's document as markdown, without the empty lines that it keeps at its end. */
export function readNotes({ state, storage }: Editor) {
  const content = state.doc.children.map((node) => {
    const block = blocks.get(node) ?? prepare(node.toJSON())
    blocks.set(node, block)
    return block
  })
  return write(storage.markdown.manager, content)
}

/** What plain fields take from a selection: of one block the words, of several what the whole would be copied as. */
export function writeSelection({ storage }: Editor, { content }: Slice) {
  let count = 0
  content.descendants(({ isTextblock }) => void (isTextblock && count++))
  if (count < 2) return content.textBetween(0, content.size, '', '\n')
  return write(
    storage.markdown.manager,
    content.content.map((node) => prepare(node.toJSON())),
  )
}

function write(markdown: MarkdownManager, parts: JSONContent[]) {
  const content = parts.filter((part) => !isEmptyQuote(part))
  const end = content.findLastIndex(({ type, content }) => type !== 'paragraph' || content?.length)
  const writeBlock = (block: JSONContent, index: number) => {
    const text =
      writtenBlocks.get(block) ??
      freeSigns(markdown.renderNodeToMarkdown(block, { type: 'doc', content }, index))
    // An empty line is written by what stands above it.
    if (block.content?.length) writtenBlocks.set(block, text)
    return text
  }
  return content
    .slice(0, end + 1)
    .map(writeBlock)
    .join('\n\n')
    .replace(/^\n+/, '')
    .trimEnd()
}

/** What stays as it is, and the signs that HTML would need, but that mean nothing there. */
const signs = new RegExp(
  [
    // A backslash with its sign
    /\\./,
    // Code
    /(`+)(?!`).*?(?<!`)\1(?!`)|`+/,
    // A link's address and title
    /\]\((?:[^\s()]|\([^\s()]*\))*(?: "(?:\\.|[^"\\])*")?\)/,
    /&amp;(?!#?\w+;)|&lt;(?= )/,
    // Not where it would begin a quote
    /(?<=\S|[^\s\-.\]>] )&gt;/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gis',
)
const freed: Record<string, string> = { '&amp;': '&', '&lt;': '<', '&gt;': '>' }

/** Who searches for "Q&A", or gets it as plain text, knows no "Q&amp;A". */
const freeSigns = (text: string) => text.replace(signs, (sign) => freed[sign] ?? sign)

const address = /https?:\/\/[^\s<>]*[^\s<>.,:;!?'")]/

/** What the editor has, in a form that markdown can hold. */
function prepare(node: JSONContent): JSONContent {
  if (node.type === 'codeBlock' || !node.content) return node
  const content = node.content
    .flatMap((child) => (child.text ? linkAddresses(child) : prepare(child)))
    .filter((child) => !isEmptyQuote(child))
  // Markdown has no line breaks there.
  const start = content.findIndex((child) => !isBlank(child))
  const end = content.findLastIndex((child) => !isBlank(child))
  return { ...node, content: nestMarks(start < 0 ? [] : content.slice(start, end + 1)) }
}

/** One without words couldn't be read again. */
const isEmptyQuote = ({ type, content = [] }: JSONContent) =>
  type === 'blockquote' && content.every((part) => part.type === 'paragraph' && !part.content?.length)

const isBlank = ({ type, text }: JSONContent) => type === 'hardBreak' || text?.trim() === ''

/** A bare address becomes a link anyway when it is read; written as one, it keeps its underscores. */
function linkAddresses(node: JSONContent): JSONContent[] {
  const { text = '', marks = [] } = node
  const found = marks.some(({ type }) => type === 'link' || type === 'code') ? null : address.exec(text)
  if (!found) return [node]
  const [href] = found
  return [
    ...(found.index ? [{ ...node, text: text.slice(0, found.index) }] : []),
    { ...node, text: href, marks: [{ type: 'link', attrs: { href } }, ...marks] },
    ...(text.length > found.index + href.length
      ? linkAddresses({ ...node, text: text.slice(found.index + href.length) })
      : []),
  ]
}

let reader: MarkdownManager | undefined

/**
 * Whether the notes editor would write a text back with everything in it. It knows no images, comments,
 * footnotes or front matter, and would drop them with the first letter typed.
 */
export function keepsEverything(text: string) {
  if (isEndless(text)) return false
  reader ??= new MarkdownManager({ markedOptions, extensions: notesExtensions('') })
  try {
    const before = structure(reader, text)
    return (
      before !== undefined &&
      before === structure(reader, write(reader, (reader.parse(text).content ?? []).map(prepare)))
    )
  } catch {
    // Quotes that go on for thousands of lines are too deep for the reader.
    return false
  }
}

/** Notes as documents and mails take them; undefined for a text that wouldn't be kept whole. */
export function notesHtml(text: string) {
  if (!keepsEverything(text) || !reader) return undefined
  return generateHTML(reader.parse(text), notesExtensions(''))
}

const frontMatter = /^---\r?\n(?!\r?\n)/

/** A bold link and a link in bold are the same. */
const inlineTags = /(?:<\/?(?:a|strong|em|del|u)\b[^>]*>)+/g

/** They show nowhere, and only the first letter typed takes them away. */
const breaksAtEnd = /(<(?:p|li|t[dh]|h\d)\b[^>]*>)(?:<br>\s*)+|(?:<br>\s*)+(?=<\/(?:p|li|t[dh]|h\d)>)/g

/** A text's HTML without what only spaces it out; undefined for notation that HTML doesn't show. */
function structure({ instance }: MarkdownManager, text: string) {
  const standard = { ...instance.defaults, extensions: undefined, tokenizer: undefined }
  const tokens = new instance.Lexer(standard).lex(text)
  if (frontMatter.test(text) || Object.keys(tokens.links).length) return undefined
  return instance
    .parser(tokens, standard)
    .replace(breaksAtEnd, '$1')
    .replace(inlineTags, (tags: string) => tags.split(/(?=<)/).sort().join(''))
    .replace(/(<pre>.*?<\/pre>)|<\/?p>|&nbsp;|\s+/gs, (_: string, code?: string) => code ?? '')
}
