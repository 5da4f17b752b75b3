import type { ReactNode } from 'react'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import './list-group.css'

/** The rows of a day, a week or a month. */
export function ListGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className="list-group">
      <h2 className="group-heading">{label}</h2>
      <MobileAnimatedList as="ul" allSizes>
        {children}
      </MobileAnimatedList>
    </section>
  )
}
