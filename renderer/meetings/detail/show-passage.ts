import { scrollToPassage } from '../playback/visible-band.ts'

/** How long a transcript may take to be drawn, in milliseconds. */
const patience = 10_000

/**
 * Scrolls to a passage once all before it are drawn: a search may only just have ended, and a long transcript comes in
 * portions. The returned function gives up.
 */
export function showPassage(index: number) {
  const latest = performance.now() + patience
  let frame = requestAnimationFrame(look)

  function look() {
    const passage = document.querySelectorAll('.transcript-fragment')[index]
    if (passage?.id === `utterance-${index}`) scrollToPassage(passage)
    else if (performance.now() < latest) frame = requestAnimationFrame(look)
  }

  return () => cancelAnimationFrame(frame)
}
