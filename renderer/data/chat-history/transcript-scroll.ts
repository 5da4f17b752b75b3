import { createStore } from 'zustand/vanilla'

/** Closer to the bottom than this, the transcript follows new messages. */
const followDistance = 100
const loadDistance = 160

/** The first message in sight, and how far below the view's upper edge it begins. */
export type ReadingPlace = { message: string; top: number }

type Options = {
  /** Whether the transcript starts at its bottom and follows it. */
  follows: boolean
  nearTop: () => void
  nearBottom?: () => void
  /** Asked when the transcript comes onto the page. Without a place it starts at its bottom. */
  takePlace?: () => ReadingPlace | undefined
  /** Told when it leaves the page; without a place if it followed its bottom. */
  keepPlace?: (place: ReadingPlace | undefined) => void
}

/** Keeps the messages that the user looks at in place while others appear around them. */
export function createTranscriptScroll({ follows, nearTop, nearBottom, takePlace, keepPlace }: Options) {
  const store = createStore(() => ({ showScrollToBottom: false }))
  /** Also set from outside, before something is added at the end that its user wants to see. */
  const atBottom = { current: true }
  let element: HTMLElement | null = null
  /** Where the transcript was before the user scrolls. */
  let lastTop = 0
  /** The view's, when its size was last seen to change. */
  let height = 0
  let held: { height: number; top: number } | undefined
  /** How far above the bottom the user was last. */
  let distance = 0
  /** Where the user has come back to. Messages take their room only once they are near the view, and push it away. */
  let returning: ReadingPlace | undefined
  /** On the way to the bottom with animation: what it passes is not where the user wants to be. */
  let glide: { passed: number; target: number } | undefined

  function moveTo(scrolled: HTMLElement, top: number) {
    scrolled.scrollTop = top
    lastTop = scrolled.scrollTop
  }

  /** Shows what is new at the bottom. An open menu first: it would lose sight of the message that it belongs to. */
  function follow() {
    if (!element || !follows || !atBottom.current) return
    if (!element.querySelector('[aria-haspopup][aria-expanded=true]')) moveTo(element, element.scrollHeight)
  }

  function measure() {
    const showScrollToBottom = element !== null && !glide && distanceFromBottom(element) >= followDistance
    if (showScrollToBottom !== store.getState().showScrollToBottom) store.setState({ showScrollToBottom })
  }

  function returnTo(place: ReadingPlace, scrolled: HTMLElement) {
    const message = scrolled.querySelector(`#${CSS.escape(place.message)}`)
    // So much was written meanwhile that the service's newest messages don't reach up to there.
    if (!message) return scrollToBottom()
    // Unlike setting a position, this has the browser draw what it skipped around the message, in its real size.
    message.scrollIntoView()
    moveTo(scrolled, scrolled.scrollTop + topIn(scrolled, message) - place.top)
    distance = distanceFromBottom(scrolled)
  }

  /** The `ref` of the element that scrolls. */
  function scroll(attached: HTMLElement | null) {
    element = attached
    if (!attached) return
    returning = takePlace?.()
    atBottom.current = follows && !returning
    let width = attached.clientWidth
    height = attached.clientHeight
    const sizes = new ResizeObserver(() => {
      const growth = attached.clientHeight - height
      const hasOnlyHeightChanged = growth !== 0 && attached.clientWidth === width
      width = attached.clientWidth
      height = attached.clientHeight
      // Pictures, cards and the composer take their room after the messages are on the page.
      if (follows && atBottom.current && !glide) follow()
      // A phone's keyboard pushes up what its user reads and wants to answer, and lets it down again.
      else if (returning) {
        if (hasOnlyHeightChanged) returning.top += growth
        returnTo(returning, attached)
      } else if (hasOnlyHeightChanged && !glide) moveTo(attached, attached.scrollHeight - height - distance)
      else distance = distanceFromBottom(attached)
      measure()
    })
    sizes.observe(attached)
    // The room that the messages leave for the composer is their padding.
    for (const child of attached.children) sizes.observe(child, { box: 'border-box' })
    if (returning) returnTo(returning, attached)
    settle()
    return () => {
      element = null
      glide = undefined
      sizes.disconnect()
      keepPlace?.(atBottom.current ? undefined : readingPlace(attached))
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
    else follow()
    held = undefined
    // Messages that all have room on the screen are never scrolled.
    if (element && distanceFromBottom(element) < loadDistance) nearBottom?.()
  }

  function onScroll() {
    if (!element) return
    // `returnTo` has moved it, and not the user.
    if (returning && element.scrollTop === lastTop) return
    // The browser has moved it for its new size, and not the user: the observer is about to put that right.
    if (element.clientHeight !== height) return
    returning = undefined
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
    if (distance < loadDistance) nearBottom?.()
  }

  function scrollToBottom(animate = false) {
    atBottom.current = true
    returning = undefined
    // Older messages may be about to appear: the place that was kept for them is of no interest any more.
    held = undefined
    const isSmooth = animate && !matchMedia('(prefers-reduced-motion: reduce)').matches
    if (element && isSmooth) {
      glide = { passed: element.scrollTop, target: element.scrollHeight - element.clientHeight }
    }
    element?.scrollTo({ top: element.scrollHeight, behavior: isSmooth ? 'smooth' : 'instant' })
    store.setState({ showScrollToBottom: false })
  }

  return { store, atBottom, scroll, measure, holdPosition, settle, follow, onScroll, scrollToBottom }
}

function distanceFromBottom({ scrollHeight, scrollTop, clientHeight }: HTMLElement) {
  return scrollHeight - scrollTop - clientHeight
}

const topIn = (view: Element, message: Element) =>
  message.getBoundingClientRect().top - view.getBoundingClientRect().top

function readingPlace(view: HTMLElement): ReadingPlace | undefined {
  const upperEdge = view.getBoundingClientRect().top
  for (const message of view.querySelectorAll('[id^="message-"]')) {
    // Measuring what the browser skips would have it laid out.
    if (!message.checkVisibility({ contentVisibilityAuto: true })) continue
    if (message.getBoundingClientRect().bottom > upperEdge)
      return { message: message.id, top: topIn(view, message) }
  }
  return undefined
}

/** Whether the transcript is still under way, and the user has not turned it back. */
function isGliding(element: HTMLElement, { passed, target }: { passed: number; target: number }) {
  const { scrollTop } = element
  return scrollTop >= passed && scrollTop < target - 1 && distanceFromBottom(element) >= followDistance
}
