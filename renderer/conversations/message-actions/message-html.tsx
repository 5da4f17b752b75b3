import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { type Components, Markdown } from '#renderer/kit/markdown.ts'
import { keepLineBreaks } from '../references/keep-line-breaks.ts'
import { picturesAsLinks } from '../references/pictures-as-links.ts'

/** What leads to a place in this program is only a name elsewhere. */
const components: Components = {
  a: ({ href, children }) => (href ? <a href={href}>{children}</a> : children),
}

/** A message’s text as documents and mails take it. */
export function messageHtml(content: string) {
  const place = document.createElement('div')
  const root = createRoot(place)
  flushSync(() =>
    root.render(
      Markdown({ children: content, components, remarkPlugins: [picturesAsLinks, keepLineBreaks] }),
    ),
  )
  const html = place.innerHTML
  root.unmount()
  return html
}
