import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import Markdown from 'react-markdown'
import remarkGfm from 'remark-gfm'

export type BareMessage = { id: string; content: string }

declare global {
  interface Window {
    show?: (messages: BareMessage[]) => void
  }
}

/** React and nothing else: what rendering a conversation costs at least. */
const root = createRoot(document.getElementById('root') as HTMLElement)
const plugins = [remarkGfm]
window.show = (messages) =>
  root.render(
    messages.map(({ id, content }) =>
      createElement(
        'article',
        { key: id, className: 'message' },
        createElement(Markdown, { remarkPlugins: plugins }, content),
      ),
    ),
  )
