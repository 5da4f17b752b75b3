import { defaultRangeExtractor, useVirtualizer, type VirtualItem } from '@tanstack/react-virtual'
import {
  type ComponentProps,
  type FocusEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'

export type ListRow = { key: string; content: ReactNode }

/** How a list was left, for when it comes back. */
export type ListPlace = { scrollTop: number; measurements: VirtualItem[] }

type VirtualPeopleListProps = ComponentProps<'div'> & {
  rows: readonly ListRow[]
  place: RefObject<ListPlace>
  /** Another one begins at the top. */
  resetKey: string
  /** The row to bring into view. */
  revealKey?: string
}

/** What floats over the list's end covers this much of it: the last row can be scrolled above that. */
const coveredHeight = 88

/** A list of any length, of which only what is on view is on the page. */
export function VirtualPeopleList({ rows, place, resetKey, revealKey, ...rest }: VirtualPeopleListProps) {
  const scroller = useRef<HTMLDivElement>(null)
  /** The row with the focus stays on the page, however far it is scrolled away. */
  const [focused, setFocused] = useState<string>()
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => rows[index]?.key ?? index,
    estimateSize: () => 64,
    overscan: 8,
    paddingEnd: coveredHeight,
    scrollPaddingEnd: coveredHeight,
    initialOffset: () => place.current.scrollTop,
    initialMeasurementsCache: place.current.measurements,
    rangeExtractor(range) {
      const shown = defaultRangeExtractor(range)
      const kept = rows.findIndex(({ key }) => key === focused)
      return kept < 0 || shown.includes(kept) ? shown : [...shown, kept].sort((one, other) => one - other)
    },
  })

  useEffect(
    () => () => {
      place.current.measurements = list.takeSnapshot()
    },
    [list, place],
  )

  const lastReset = useRef(resetKey)
  useEffect(() => {
    if (lastReset.current !== resetKey) list.scrollToOffset(0)
    lastReset.current = resetKey
  }, [list, resetKey])

  const revealed = useRef<string>(undefined)
  useEffect(() => {
    const index = rows.findIndex(({ key }) => key === revealKey)
    if (revealKey !== revealed.current && index >= 0) {
      revealed.current = revealKey
      list.scrollToIndex(index, { align: 'auto' })
    }
  }, [list, rows, revealKey])

  function follow({ target }: FocusEvent) {
    const row = target.closest<HTMLElement>('[data-index]')
    setFocused(rows[Number(row?.dataset.index)]?.key)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notices where the focus is.
    <div
      ref={scroller}
      {...rest}
      onScroll={({ currentTarget }) => {
        place.current.scrollTop = currentTarget.scrollTop
      }}
      onFocus={follow}
      onBlur={() => setFocused(undefined)}
    >
      <div className="virtual-rows" style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ key, index, start }) => (
          <div
            key={key}
            ref={list.measureElement}
            data-index={index}
            style={{ transform: `translateY(${start}px)` }}
          >
            {rows[index]?.content}
          </div>
        ))}
      </div>
    </div>
  )
}
