import { createElement, useState } from 'react'
import { createRoot } from 'react-dom/client'
import Markdown from 'react-markdown'
import remarkGfm from 'remark-gfm'

type BareMessage = { id: string; content: string }

/** A row of a list: its picture, if it has one, and its words, one after another. */
export type BareRow = { id: string; words: string[]; picture?: string }

declare global {
  interface Window {
    show?: (messages: BareMessage[]) => void
    showRows?: (rows: BareRow[], className: string) => void
    showSearch?: (rows: BareRow[], className: string) => void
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

const drawRows = (rows: BareRow[], className: string) =>
  rows.map(({ id, words, picture }) =>
    createElement(
      'p',
      { key: id, className },
      picture && createElement('img', { src: picture, width: 24, height: 24 }),
      words.map((word, place) => createElement('span', { key: place }, word, ' ')),
    ),
  )

window.showRows = (rows, className) => root.render(drawRows(rows, className))

/** A field, and below it the rows that have what is typed there. */
function Search({ rows, className }: { rows: BareRow[]; className: string }) {
  const [text, setText] = useState('')
  const found = rows.filter(({ words }) => words.join(' ').toLowerCase().includes(text.toLowerCase()))
  return [
    createElement('input', {
      key: 'field',
      type: 'search',
      value: text,
      onChange: ({ target }) => setText(target.value),
    }),
    createElement('section', { key: 'found' }, drawRows(found, className)),
  ]
}

window.showSearch = (rows, className) => root.render(createElement(Search, { rows, className }))
