import { type ReactNode, useEffect, useRef } from 'react'
import { MobileAnimatedList } from './mobile-animated-list.tsx'
import './list-group.css'

type ListGroupProps = {
  label: string
  /** How many of its rows are shown. */
  count: number
  /**
   * Where rows are as high as their words need: how high they were on average when they were last seen, by label. The list
   * is then as long as it was, and who comes back finds their place.
   */
  rowHeights?: Map<string, number>
  animates?: boolean
  children: ReactNode
}

/** The rows of a day, a week or a month. */
export function ListGroup({ label, count, rowHeights, animates, children }: ListGroupProps) {
  const group = useRef<HTMLElement>(null)
  const rowHeight = rowHeights?.get(label)
  // A list that is drawn has its true height, and must keep this style: browsers leave what one looks at in its place while
  // rows come above it, but not when this changes.
  const likelyHeight = useRef('')
  if (!group.current?.lastElementChild?.checkVisibility({ contentVisibilityAuto: true })) {
    likelyHeight.current = `auto calc(${count} * ${rowHeight ? `${rowHeight}px` : 'var(--row-height)'})`
  }
  useEffect(() => {
    const list = group.current?.lastElementChild
    if (!rowHeights || !list || count === 0) return
    const observer = new ResizeObserver(([size]) => {
      // Far from view its height is a guess.
      const isDrawn = list.firstElementChild?.checkVisibility({ contentVisibilityAuto: true })
      if (size && isDrawn) rowHeights.set(label, size.contentRect.height / count)
    })
    observer.observe(list)
    return () => observer.disconnect()
  }, [rowHeights, label, count])
  return (
    <section ref={group} className={count > 0 ? 'list-group' : 'list-group missed'}>
      <h2 className="group-heading">{label}</h2>
      <MobileAnimatedList
        as="ul"
        allSizes
        enabled={animates}
        style={{ containIntrinsicHeight: likelyHeight.current }}
      >
        {children}
      </MobileAnimatedList>
    </section>
  )
}
