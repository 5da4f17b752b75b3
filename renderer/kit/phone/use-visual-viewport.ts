/*
 * Tells a component which part of the window is seen, and renders it anew when that part changes
 * its size or moves.
 */
import { useEffect, useState } from 'react'

const read = () => ({ top: visualViewport?.offsetTop ?? 0, height: visualViewport?.height ?? innerHeight })

/** What the on-screen keyboard leaves of the window. */
export function useVisualViewport() {
  const [viewport, setViewport] = useState(read)
  useEffect(() => {
    const update = () => setViewport(read())
    visualViewport?.addEventListener('resize', update)
    // What is seen can move without changing its height.
    visualViewport?.addEventListener('scroll', update)
    return () => {
      visualViewport?.removeEventListener('resize', update)
      visualViewport?.removeEventListener('scroll', update)
    }
  }, [])
  return viewport
}
