import { createStore } from 'zustand/vanilla'

/** Closer to the bottom than this, the transcript follows new messages. */
const followDistance = 100
const loadDistance = 160

type Options = {
  /** Whether the transcript starts at its bottom and follows it. */
  follows: boolean
  nearTop: () => void
  /** How far above its bottom the transcript begins, in pixels. */
  start?: number
  /** Told how far above the bottom it was when it left the page: 0 if it followed that, and as long as it is there. */
  keepPlace?: (distance: number) => void
}

/** Keeps the messages that the user looks at in place while others appear around them. */
export function createTranscriptScroll({ follows, nearTop, start = 0, keepPlace }: Options) {
  const store = createStore(() => ({ showScrollToBottom: false }))
  /** Shared with the view, which may set it before it adds what should stay in sight. */
  const atBottom = { current: start === 0 }
  let element: HTMLElement | null = null
  /** Where the transcript was before the user scrolls. */
  let lastTop = 0
  /** The view's, when its size was last seen to change. */
  let height = 0
  let held: { height: number; top: number } | undefined
  /** How far above the bottom the user was last. */
  let distance = start
  /** On the way back there from another place: the newest messages are drawn first, and too few for it. */
  let isReturning = false
  /** On the way to the bottom with animation: what it passes is not where the user wants to be. */
  let glide: { passed: number; target: number } | undefined

  function moveTo(scrolled: HTMLElement, top: number) {
    scrolled.scrollTop = top
    lastTop = scrolled.scrollTop
  }

  function measure() {
    const showScrollToBottom = element !== null && !glide && distanceFromBottom(element) >= followDistance
    if (showScrollToBottom !== store.getState().showScrollToBottom) store.setState({ showScrollToBottom })
  }

  /** Until the messages reach up to there. */
  function goOnReturning(scrolled: HTMLElement) {
    if (!isReturning) return
    const top = scrolled.scrollHeight - scrolled.clientHeight - distance
    moveTo(scrolled, top)
    isReturning = top < 0
  }

  /** The `ref` of the element that scrolls. */
  function scroll(attached: HTMLElement | null) {
    element = attached
    if (!attached) return
    keepPlace?.(0)
    let width = attached.clientWidth
    height = attached.clientHeight
    const sizes = new ResizeObserver(() => {
      const isCut = attached.clientHeight !== height && attached.clientWidth === width
      width = attached.clientWidth
      height = attached.clientHeight
      // Pictures, cards and the composer take their room after the messages are on the page.
      if (follows && atBottom.current && !glide) moveTo(attached, attached.scrollHeight)
      else if (isReturning) goOnReturning(attached)
      // A phone's keyboard pushes up what its user reads and wants to answer, and lets it down again.
      else if (isCut && !glide) moveTo(attached, attached.scrollHeight - height - distance)
      else distance = distanceFromBottom(attached)
      measure()
    })
    sizes.observe(attached)
    // The room that the messages leave for the composer is their padding.
    for (const child of attached.children) sizes.observe(child, { box: 'border-box' })
    isReturning = !atBottom.current
    goOnReturning(attached)
    settle()
    return () => {
      element = null
      glide = undefined
      sizes.disconnect()
      keepPlace?.(atBottom.current ? 0 : distance)
    }
  }

  /** Remembers what is in sight, before messages appear above it. */
  function holdPosition() {
    if (element) held = { height: element.scrollHeight, top: element.scrollTop }
    atBottom.current = false
  }

  /** Moves to where the user expects to be once changed messages are on the page, before they are painted. */
  function settle() {
    if (element && held) moveTo(element, held.top + element.scrollHeight - held.height)
    else if (element && follows && atBottom.current) moveTo(element, element.scrollHeight)
    held = undefined
  }

  function onScroll() {
    if (!element || (isReturning && element.scrollTop === lastTop)) return
    // The browser has moved it for its new size, and not the user: the observer is about to put that right.
    if (element.clientHeight !== height) return
    isReturning = false
    if (glide && isGliding(element, glide)) {
      glide.passed = element.scrollTop
      return
    }
    glide = undefined
    measure()
    // Messages that grow push the bottom away; only the user's way up leaves it.
    const isUp = element.scrollTop < lastTop
    lastTop = element.scrollTop
    distance = distanceFromBottom(element)
    if (distance < followDistance) atBottom.current = true
    else if (isUp) atBottom.current = false
    if (element.scrollTop < loadDistance) nearTop()
  }

  function scrollToBottom(animate = false) {
    atBottom.current = true
    isReturning = false
    // Older messages may be about to appear: the place that was kept for them is of no interest any more.
    held = undefined
    const isSmooth = animate && !matchMedia('(prefers-reduced-motion: reduce)').matches
    if (element && isSmooth) {
      glide = { passed: element.scrollTop, target: element.scrollHeight - element.clientHeight }
    }
    element?.scrollTo({ top: element.scrollHeight, behavior: isSmooth ? 'smooth' : 'instant' })
    store.setState({ showScrollToBottom: false })
  }

  return { store, atBottom, scroll, measure, holdPosition, settle, onScroll, scrollToBottom }
}

function distanceFromBottom({ scrollHeight, scrollTop, clientHeight }: HTMLElement) {
  return scrollHeight - scrollTop - clientHeight
}

/** Whether the transcript is still under way, and the user has not turned it back. */
function isGliding(element: HTMLElement, { passed, target }: { passed: number; target: number }) {
  const { scrollTop } = element
  return scrollTop >= passed && scrollTop < target - 1 && distanceFromBottom(element) >= followDistance
}
