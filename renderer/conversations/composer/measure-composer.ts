/**
 * Measures the composer on mounting and on each resize, and writes two heights to its parent as
 * CSS variables, which the returned cleanup removes.
 */
const nearBottom = 100

/** Tells the style sheet how much room the composer takes, and keeps the transcript at its end when it grows. */
export function measureComposer(node: HTMLElement | null) {
  const container = node?.parentElement
  if (!node || !container) return
  let previous = 0

  function measure() {
    if (!node || !container) return
    const transcript = container.querySelector<HTMLElement>(':scope > .message-scroll')
    // Must be read before the variables change, because the new layout may move the end of the
    // transcript.
    const isFollowed =
      transcript && transcript.scrollHeight - transcript.scrollTop - transcript.clientHeight < nearBottom
    const slot = node.querySelector<HTMLElement>('.reply-slot')
    const gap = slot?.parentElement ? Number.parseFloat(getComputedStyle(slot.parentElement).rowGap) || 0 : 0
    const height = node.getBoundingClientRect().height
    // Leaves out the strip and its gap: 180 high with a strip of 44 and a gap of 8 gives 128.
    // Opening a strip thus doesn't scroll the transcript.
    const transcriptHeight = height - (slot ? slot.getBoundingClientRect().height + gap : 0)
    container.style.setProperty('--composer-height', `${height}px`)
    container.style.setProperty('--transcript-composer-height', `${transcriptHeight}px`)
    if (isFollowed && Math.abs(transcriptHeight - previous) > 0.5)
      transcript.scrollTop = transcript.scrollHeight
    previous = transcriptHeight
  }

  measure()
  const observer = new ResizeObserver(measure)
  observer.observe(node)
  return () => {
    observer.disconnect()
    container.style.removeProperty('--composer-height')
    container.style.removeProperty('--transcript-composer-height')
  }
}
