import { type ReactNode, useState } from 'react'
import { MobileAnimatedList } from './mobile-animated-list.tsx'
import './list-group.css'

type ListGroupProps = {
  label: string
  /** How many of its rows are shown. */
  count: number
  children: ReactNode
}

/** The rows of a day, a week or a month. */
export function ListGroup({ label, count, children }: ListGroupProps) {
  // What moves the rows has to watch each of them, so it begins where somebody is about to change something.
  const [isUsed, setUsed] = useState(false)
  const use = () => setUsed(true)
  return (
    <section className="list-group" hidden={count === 0} onPointerDownCapture={use} onFocusCapture={use}>
      <h2 className="group-heading">{label}</h2>
      <MobileAnimatedList
        as="ul"
        allSizes
        enabled={isUsed}
        style={{ containIntrinsicHeight: `auto calc(${count} * var(--row-height))` }}
      >
        {children}
      </MobileAnimatedList>
    </section>
  )
}
