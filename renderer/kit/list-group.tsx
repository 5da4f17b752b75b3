import {
  createContext,
  type ReactNode,
  startTransition,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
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
  /** It begins so far down that its rows can wait with what they need only near the view. */
  startsFar?: boolean
  animates?: boolean
  children: ReactNode
}

/** Older browsers draw every list and tell nothing. */
const isTold = 'ContentVisibilityAutoStateChangeEvent' in globalThis

/** Whether a row is, or has been, near the view. */
export const NearView = createContext(true)

/** The rows of a day, a week or a month. */
export function ListGroup({ label, count, rowHeights, startsFar, animates, children }: ListGroupProps) {
  const group = useRef<HTMLElement>(null)
  const [wasDrawn, setDrawn] = useState(!isTold)
  const rowHeight = rowHeights?.get(label)
  const likelyHeight = `auto calc(${count} * ${rowHeight ? `${rowHeight}px` : 'var(--row-height)'})`
  // A list that was drawn is known by its true height, and must keep this style: browsers leave what one looks at in its
  // place while rows come above it, but not when this changes.
  const [height, setHeight] = useState(likelyHeight)
  if (!wasDrawn && height !== likelyHeight) setHeight(likelyHeight)

  // The browser tells in the first frame already.
  useLayoutEffect(() => {
    const list = group.current?.lastElementChild
    const draw = (event: Event) => {
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) startTransition(() => setDrawn(true))
    }
    list?.addEventListener('contentvisibilityautostatechange', draw)
    return () => list?.removeEventListener('contentvisibilityautostatechange', draw)
  }, [])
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
      <NearView value={wasDrawn || !startsFar}>
        <MobileAnimatedList as="ul" allSizes enabled={animates} style={{ containIntrinsicHeight: height }}>
          {children}
        </MobileAnimatedList>
      </NearView>
    </section>
  )
}
