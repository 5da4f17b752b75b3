/*
 * Turns scrolls, resizes and changes of the transcript into one piece of state. They all call the
 * same function, which measures at most once per animation frame. A new active index takes the
 * whole setup down and builds it again, which also measures the new passage.
 */
import { type RefObject, useEffect, useState } from 'react'
import { isOutOfSight } from './visible-band.ts'

/** Whether the user has lost sight of the passage being played. On a phone nobody is called back to it. */
export function usePassageOutOfSight(
  layout: RefObject<HTMLElement | null>,
  activeIndex: number,
  isPhone: boolean,
) {
  const [isLost, setLost] = useState(false)

  useEffect(() => {
    const playback = layout.current
    const library = playback?.closest('.meeting-library')
    if (!playback || !library || activeIndex < 0 || isPhone) return setLost(false)

    let frame = 0
    const look = () => {
      // A waiting frame has an id above zero, so a burst of calls asks for no second one; back at
      // 0, the next change can measure again.
      frame ||= requestAnimationFrame(() => {
        frame = 0
        setLost(isOutOfSight(playback))
      })
    }
    look()
    const ending = new AbortController()
    const options = { passive: true, signal: ending.signal }
    library.addEventListener('scroll', look, options)
    window.addEventListener('resize', look, options)
    const sizes = new ResizeObserver(look)
    const composer = library.parentElement?.querySelector(':scope > .composer-wrap')
    for (const element of [playback, library, composer]) if (element) sizes.observe(element)
    const passages = new MutationObserver(look)
    // Rows that come or go can move the passage without any scroll.
    passages.observe(playback.querySelector('.transcript-pane') ?? playback, {
      childList: true,
      subtree: true,
    })
    return () => {
      cancelAnimationFrame(frame)
      ending.abort()
      sizes.disconnect()
      passages.disconnect()
    }
  }, [layout, activeIndex, isPhone])

  return isLost
}
