/*
 * Follows one finger down a dialog's panel and either dismisses the dialog or lets the panel
 * return. A touch is first only a candidate; `onTouchMove` makes it a drag or drops it, and the
 * lift decides how `settle` ends it. The closure in `attachDrawerSwipe` holds the state, and the
 * panel shows it through data attributes and `--drawer-offset`.
 */
import { type RefObject, useEffect } from 'react'
import { isPhoneLayout, subscribePhoneLayout } from '#renderer/data/platform.ts'
import { reducedMotion } from '../reduced-motion.ts'
import { isZoomedIn } from './is-zoomed-in.ts'

type Gesture = {
  finger: number
  x: number
  y: number
  since: number
  distance: number
  isDragging: boolean
}

/** Fingers on these mean something else. */
const ownGestures =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="slider"], [data-dialog-popover]'

/** Lets the phone user drag the topmost dialog down to dismiss it. `close` holds what to call then. */
export function useDrawerSwipe(
  panel: RefObject<HTMLElement | null>,
  close: RefObject<(() => void) | undefined>,
) {
  // `close.current` is read at the moment of dismissal, so a new callback needs no new listeners.
  // The panel must be mounted when the effect runs.
  useEffect(
    () => (panel.current ? attachDrawerSwipe(panel.current, () => close.current?.()) : undefined),
    [panel, close],
  )
}

function attachDrawerSwipe(panel: HTMLElement, close: () => void) {
  let gesture: Gesture | undefined
  let settling: ReturnType<typeof setTimeout> | undefined
  let isClosing = false
  let suppressClick = false

  // Also cancels a pending `settle`, so detaching during a dismissal means that `close` is not
  // called.
  function rest() {
    clearTimeout(settling)
    delete panel.dataset.swipe
    delete panel.dataset.closing
    panel.style.removeProperty('--drawer-offset')
    suppressClick = false
  }

  function settle(dismiss: boolean) {
    gesture = undefined
    isClosing = dismiss
    panel.dataset.swipe = 'settling'
    if (dismiss) panel.dataset.closing = ''
    // A panel 600 pixels high moves by 640, beyond its own height.
    panel.style.setProperty('--drawer-offset', `${dismiss ? panel.offsetHeight + 40 : 0}px`)
    clearTimeout(settling)
    settling = setTimeout(
      () => {
        rest()
        if (dismiss) close()
        isClosing = false
      },
      reducedMotion.matches ? 0 : 350,
    )
  }

  const snapBack = () => {
    if (gesture) settle(false)
  }

  function onTouchStart({ touches, target }: TouchEvent) {
    const [touch] = touches
    if (!touch || touches.length !== 1) return snapBack()
    if (
      !isPhoneLayout() ||
      isZoomedIn() ||
      isClosing ||
      !(target instanceof Element) ||
      target.closest(ownGestures)
    )
      return
    if ([...document.querySelectorAll('.web-app .modal')].at(-1) !== panel) return
    if (document.querySelector('[role="alertdialog"]')) return
    if (document.documentElement.dataset.mobileStack || getSelection()?.isCollapsed === false) return
    // Content that is scrolled down keeps the finger for scrolling back up.
    if (isScrolledWithin(panel, target)) return

    // Stops the timer of an earlier return, which would else wipe the new drag's state midway.
    rest()
    const { identifier, clientX, clientY } = touch
    gesture = {
      finger: identifier,
      x: clientX,
      y: clientY,
      since: performance.now(),
      distance: 0,
      isDragging: false,
    }
  }

  function onTouchMove(event: TouchEvent) {
    if (!gesture) return
    if (event.touches.length !== 1 || !isPhoneLayout()) return snapBack()
    const { finger, x, y } = gesture
    const touch = [...event.changedTouches].find(({ identifier }) => identifier === finger)
    if (!touch) return
    const down = touch.clientY - y
    const aside = Math.abs(touch.clientX - x)

    if (!gesture.isDragging) {
      if (Math.max(Math.abs(down), aside) < 8) return
      // 10 pixels down and 4 aside start a drag; 6 down and 9 aside end the gesture until the next
      // touch. An event that cannot be cancelled belongs to a scroll already under way.
      if (down <= 0 || aside >= down || !event.cancelable) {
        gesture = undefined
        return
      }
      gesture.isDragging = true
      suppressClick = true
      panel.dataset.swipe = 'dragging'
    }
    event.preventDefault()
    gesture.distance = Math.max(0, down)
    panel.style.setProperty('--drawer-offset', `${gesture.distance}px`)
  }

  function onTouchEnd() {
    if (!gesture) return
    const { isDragging, distance, since } = gesture
    if (!isDragging) {
      gesture = undefined
      return
    }
    // The speed is the average since the touch began: 60 pixels in 100 ms is 0.6 and dismisses,
    // while in 300 ms it is 0.2, and a panel 600 high then needs 150 pixels.
    const isFlick = distance > 24 && distance / (performance.now() - since) > 0.4
    settle(isFlick || distance >= panel.clientHeight * 0.25)
  }

  /** The lift that ends a drag presses nothing. */
  function onClick(event: MouseEvent) {
    if (!suppressClick) return
    event.preventDefault()
    event.stopPropagation()
  }

  const listening = new AbortController()
  const { signal } = listening
  panel.addEventListener('touchstart', onTouchStart, { passive: true, signal })
  // Must not be passive, or `preventDefault` could not keep the page from scrolling during a drag.
  panel.addEventListener('touchmove', onTouchMove, { passive: false, signal })
  panel.addEventListener('touchend', onTouchEnd, { signal })
  panel.addEventListener('touchcancel', snapBack, { signal })
  panel.addEventListener('click', onClick, { capture: true, signal })
  const unsubscribe = subscribePhoneLayout(snapBack)

  return () => {
    listening.abort()
    unsubscribe()
    rest()
  }
}

/** Whether a drag down would scroll what lies between the touched element and the panel. */
function isScrolledWithin(panel: Element, touched: Element) {
  for (let element: Element | null = touched; element; element = element.parentElement) {
    // Tested before the end of the walk, so that the panel's own scrolling counts too.
    if (element.scrollTop > 0 && element.scrollHeight > element.clientHeight) return true
    if (element === panel) return false
  }
  return false
}
