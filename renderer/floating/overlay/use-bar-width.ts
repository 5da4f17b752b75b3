import { useEffect, useRef } from 'react'

/** The card's edge and padding */
const around = 10

/** The bar is as wide as what it holds. Its window follows: at once when the bar grows, afterwards when it shrinks. */
export function useBarWidth(isBar: boolean, report: (width: number) => void) {
  const card = useRef<HTMLElement>(null)
  const header = useRef<HTMLElement>(null)

  useEffect(() => {
    const box = card.current
    const content = header.current
    if (!isBar || !box || !content) return
    let reported = 0
    let frame = 0
    function follow() {
      if (!box || !content) return
      // Its content is zoomed, which only this measure knows.
      const target = Math.ceil(content.getBoundingClientRect().width) + around
      box.style.width = `${target}px`
      const width = Math.max(target, Math.ceil(box.getBoundingClientRect().width))
      const isShrinking = width < reported && width > target
      if (width === reported || isShrinking) return
      reported = width
      report(width)
    }
    // In the next frame: what it changes is observed itself.
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(follow)
    })
    observer.observe(content)
    observer.observe(box)
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
      box.style.width = ''
    }
  }, [isBar, report])

  return { card, header }
}
