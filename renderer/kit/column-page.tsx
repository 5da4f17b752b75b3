import type { ReactNode } from 'react'
import './column-page.css'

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
    <section className={`column-page ${className}`} aria-label={label} data-mobile-stack-scroll={scrollKey}>
      {bar && <header className="column-bar soft-edge">{bar}</header>}
      {children}
    </section>
  )
}
