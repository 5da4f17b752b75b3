import type { Root } from 'mdast'
import ReactMarkdown, { type Options } from 'react-markdown'
import { isEndless } from './endless-markdown.ts'

export type { Components } from 'react-markdown'

/** Draws markdown. What can't be read in time stays the text that it is. */
export function Markdown(options: Options) {
  const { children: value, remarkPlugins } = options
  if (!value || !isEndless(value)) return ReactMarkdown(options)
  const keepText = () => (tree: Root) => {
    tree.children = [{ type: 'paragraph', children: [{ type: 'text', value }] }]
  }
  return ReactMarkdown({ ...options, children: '', remarkPlugins: [keepText, ...(remarkPlugins ?? [])] })
}
