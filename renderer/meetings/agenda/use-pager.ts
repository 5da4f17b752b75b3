import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'
import { useLatest } from '#renderer/kit/use-latest.ts'

type PagerOptions = {
  /** The page that the strip rests at. */
  current: number
  count: number
  isMoving: boolean
  onMove: () => void
  onSettle: (page: number) => void
}

/** Browsers differ in when they call a scroll ended. */
const restingTime = 120
/** A finger that moves the strip further than this doesn't mean what it touched. */
const tapDistance = 8

/** A strip of pages, each as wide as itself, that is swiped or moved by two arrows. */
export function usePager(options: PagerOptions) {
  const { current, count, isMoving } = options
  const strip = useRef<HTMLDivElement>(null)
  const latest = useLatest(options)
  /** Where the arrows are taking the strip. */
  const [target, setTarget] = useState<number>()
  const state = useRef({
    target: undefined as number | undefined,
    isTouched: false,
    isPressed: false,
    isWaiting: false,
    wasMoved: false,
    strip: undefined as HTMLElement | undefined,
    width: 0,
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
  }).current

  function aim(page?: number) {
    state.target = page
    setTarget(page)
  }

  /** How many pages the strip has been moved, or nothing while it isn't on screen. */
  function place() {
    const { scrollLeft = 0, clientWidth = 0 } = strip.current ?? {}
    return clientWidth ? scrollLeft / clientWidth : undefined
  }

  function settle() {
    clearTimeout(state.timer)
    const reached = place()
    if (reached === undefined || state.isTouched) return
    if (state.target !== undefined && Math.abs(reached - state.target) > 0.01) return
    // The button would be gone from under the finger that holds it.
    state.isWaiting = state.isPressed
    if (state.isPressed) return
    aim()
    latest.current.onSettle(Math.round(reached))
  }

  function settleSoon() {
    clearTimeout(state.timer)
    state.timer = setTimeout(settle, restingTime)
  }

  function startMoving() {
    latest.current.onMove()
    settleSoon()
  }

  function go(direction: -1 | 1) {
    const { current, count } = latest.current
    const next = (state.target ?? current) + direction
    if (!strip.current || state.isTouched || next < 0 || next >= count) return
    state.isWaiting = false
    aim(next)
    latest.current.onMove()
    const left = next * strip.current.clientWidth
    strip.current.scrollTo({ left, behavior: reducedMotion.matches ? 'instant' : 'smooth' })
    if (Math.abs(strip.current.scrollLeft - left) <= 0.5) settle()
  }

  /** An arrow is held down, or was let go. */
  function press(isPressed: boolean) {
    state.isPressed = isPressed
    if (isPressed) return
    // The click comes first: it may lead further on.
    requestAnimationFrame(() => {
      if (!state.isPressed && state.isWaiting) settle()
    })
  }

  useEffect(() => () => clearTimeout(state.timer), [state])

  // As high as what is seen of it. When the phone is turned, the same page stays.
  useLayoutEffect(() => {
    const element = strip.current
    if (!element) return
    const pages = [...element.children].slice(
      Math.max(0, isMoving ? current - 1 : current),
      current + (isMoving ? 2 : 1),
    )
    const measure = () => {
      element.style.height = `${Math.max(...pages.map((page) => page.getBoundingClientRect().height))}px`
      // Only then: a strip that is still sliding to its rest would be pushed on.
      if (state.strip === element && state.width === element.clientWidth) return
      Object.assign(state, { strip: element, width: element.clientWidth })
      element.scrollTo({ left: current * element.clientWidth, behavior: 'instant' })
    }
    measure()
    const observer = new ResizeObserver(measure)
    for (const page of pages) observer.observe(page)
    return () => observer.disconnect()
  })

  const position = target ?? current
  return {
    hasPrevious: position > 0,
    hasNext: position < count - 1,
    go,
    press,
    strip: {
      ref: strip,
      onScroll() {
        const moved = place() ?? 0
        const width = strip.current?.clientWidth ?? 0
        if (Math.abs(moved - latest.current.current) * width > tapDistance) state.wasMoved = true
        if (state.target !== undefined && Math.abs(moved - state.target) * width <= 0.5) settle()
        else settleSoon()
      },
      onScrollEnd: settle,
      onWheel: startMoving,
      onPointerDown() {
        state.wasMoved = false
        startMoving()
      },
      onPointerUp: settleSoon,
      onTouchStart() {
        state.isTouched = true
        aim()
      },
      onTouchEnd: lift,
      onTouchCancel: lift,
      onClickCapture(event: MouseEvent) {
        // The keyboard's clicks have no detail, and nothing slips from under them.
        if (state.wasMoved && event.detail) event.stopPropagation()
        state.wasMoved = false
      },
    },
  }

  function lift() {
    state.isTouched = false
    settleSoon()
  }
}
