import { type ReactNode, startTransition, useLayoutEffect, useRef, useState } from 'react'
import { followCutOff } from '../message/follow-cut-off.ts'

type MessageBlockProps = {
  /** How many rows there are, which tells the browser how much room to keep before it has drawn them. */
  rowCount: number
  children: (isNearView: boolean) => ReactNode
}

/** Before Firefox 130 no browser says which parts of a page it draws. */
const drawsUntold = !('ContentVisibilityAutoStateChangeEvent' in window)

/**
 * Messages that the browser only draws while they are near the view. What else they need there, like their toolbars,
 * they lack elsewhere: in a long conversation it would slow down each key that somebody presses.
 */
export function MessageBlock({ rowCount, children }: MessageBlockProps) {
  const place = useRef<HTMLDivElement>(null)
  const [isNearView, setNearView] = useState(drawsUntold)
  useLayoutEffect(() => {
    const block = place.current
    if (!block) return
    const follow = (event: Event) => {
      const { skipped } = event as ContentVisibilityAutoStateChangeEvent
      startTransition(() => setNearView(!skipped))
    }
    block.addEventListener('contentvisibilityautostatechange', follow)
    return () => block.removeEventListener('contentvisibilityautostatechange', follow)
  }, [])
  useLayoutEffect(() => {
    if (isNearView && place.current) return followCutOff(place.current)
  }, [isNearView])
  return (
    <div ref={place} className="message-block" style={{ '--rows': rowCount }}>
      {children(isNearView)}
    </div>
  )
}
