import type { ReactNode } from 'react'
import { MobileAnimatedList } from './mobile-animated-list.tsx'
import './column-page.css'

/** Firefox takes a scrollbar for a part of what `100cqi` measures. Tells the style sheet how wide it is there. */
function measureCountedScrollbar() {
  const page = document.body.appendChild(document.createElement('div'))
  page.style = 'position: fixed; width: 100px; overflow-y: scroll; container-type: inline-size'
  const content = page.appendChild(document.createElement('div'))
  content.style.width = '100cqi'
  const width = content.offsetWidth - page.clientWidth
  page.remove()
  if (width > 0) document.documentElement.style.setProperty('--counted-scrollbar', `${width}px`)
}

measureCountedScrollbar()

type ColumnPageProps = {
  label: string
  className: string
  /** What one can do here; it stays while the rest scrolls. */
  bar?: ReactNode
  children: ReactNode
  /** A phone returns to where this was scrolled to. */
  scrollKey?: string
}

/** A list or a document in one column, in line with the composer below; it scrolls by itself. */
export function ColumnPage({ label, className, bar, children, scrollKey }: ColumnPageProps) {
  return (
    <MobileAnimatedList
      as="section"
      allSizes
      className={`column-page ${className}`}
      aria-label={label}
      data-mobile-stack-scroll={scrollKey}
    >
      {bar && <header className="column-bar soft-edge">{bar}</header>}
      {children}
    </MobileAnimatedList>
  )
}
