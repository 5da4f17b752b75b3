import { type ReactNode, startTransition, useLayoutEffect, useRef, useState } from 'react'
import { followCutOff } from '../message/follow-cut-off.ts'

type MessageBlockProps = {
  /** How many rows there are, which tells the browser how much room to keep before it has drawn them. */
  rowCount: number
  children: (isNearView: boolean) => ReactNode
}

/**
 * Messages that are only drawn while they are near the view. What else they need there, like their toolbars, they lack
 * elsewhere: in a long conversation it would slow down each key that somebody presses.
 */
export function MessageBlock({ rowCount, children }: MessageBlockProps) {
  const place = useRef<HTMLDivElement>(null)
  const [isNearView, setNearView] = useState(false)
  useLayoutEffect(() => {
    const block = place.current
    if (!block) return
    const sight = new IntersectionObserver(
      (entries) => {
        // Neither the focus nor an open menu loses the toolbar that it belongs to.
        const isInUse = block.querySelector(':focus, [aria-expanded=true]') !== null
        const isNear = isInUse || entries.at(-1)?.isIntersecting === true
        startTransition(() => setNearView(isNear))
      },
      // As far as the keyboard may go next.
      { root: block.closest('.message-scroll'), rootMargin: '100%' },
    )
    sight.observe(block)
    return () => sight.disconnect()
  }, [])
  useLayoutEffect(() => {
    if (isNearView && place.current) return followCutOff(place.current)
  }, [isNearView])
  return (
    <div
      ref={place}
      className="message-block"
      data-near={isNearView || undefined}
      style={{ '--rows': rowCount }}
    >
      {children(isNearView)}
    </div>
  )
}
