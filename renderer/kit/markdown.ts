import type { Root } from 'mdast'
import { gfmFromMarkdown } from 'mdast-util-gfm'
import { gfm } from 'micromark-extension-gfm'
import ReactMarkdown, { type Options } from 'react-markdown'
import { isEndless } from './endless-markdown.ts'

export type { Components } from 'react-markdown'

/** Tables, tick boxes and bare addresses. The usual plugin brings along what writes them, too. */
function readGfm(this: { data: () => object }) {
  Object.assign(this.data(), { micromarkExtensions: [gfm()], fromMarkdownExtensions: [gfmFromMarkdown()] })
}

/** Draws markdown. What can't be read in time stays the text that it is. */
export function Markdown({ remarkPlugins, ...options }: Options) {
  const { children: value } = options
  const plugins = [readGfm, ...(remarkPlugins ?? [])]
  if (!value || !isEndless(value)) return ReactMarkdown({ ...options, remarkPlugins: plugins })
  const keepText = () => (tree: Root) => {
    tree.children = [{ type: 'paragraph', children: [{ type: 'text', value }] }]
  }
  return ReactMarkdown({ ...options, children: '', remarkPlugins: [keepText, ...plugins] })
}
