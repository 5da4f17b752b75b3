import { type MouseEvent, type TouchEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import { app } from '#renderer/app/app.ts'
import { conversations } from '#renderer/conversations/conversations.ts'

/** Taps here belong to the composer, or to what lies over the page, and count as usual. */
const tappable = '.composer-wrap, .mobile-chat-toggle, [data-dialog-popover], [role="dialog"]'
const controls = 'button, a, input'
const isTap = 10
const isSwipe = 20

type Gesture = { x: number; y: number; onComposer: boolean; moved: boolean }

/**
 * On the phone a tap beside the composer, or a swipe down on it, puts it and the keyboard away. In a conversation a
 * button works all the same: the keyboard is still up from the last message when its answer brings one.
 */
export function useComposerDismissal() {
  const gesture = useRef<Gesture>(null)

  function isChat() {
    const { section, modal } = app().get()
    return section === 'bots' && modal !== 'new'
  }

  function isWatching(target: EventTarget) {
    const root = document.documentElement.classList
    const canClose = isChat() ? root.contains('mobile-keyboard-open') : conversations().isMobileComposerOpen()
    return canClose && app().isPhone() && !isInside(target, '.mobile-browser')
  }

  const isUsable = (target: EventTarget) => isChat() && isInside(target, controls)

  function dismiss() {
    const { blur, openMobileComposer } = conversations()
    if (!isChat()) flushSync(() => openMobileComposer(false))
    blur()
  }

  function take(event: MouseEvent | TouchEvent) {
    event.preventDefault()
    event.stopPropagation()
    dismiss()
  }

  return {
    onPointerDownCapture() {
      gesture.current = null
    },
    onTouchStartCapture(event: TouchEvent) {
      const touch = event.touches[0]
      gesture.current =
        touch && event.touches.length === 1 && isWatching(event.target)
          ? {
              x: touch.clientX,
              y: touch.clientY,
              onComposer: isInside(event.target, '.composer-wrap'),
              moved: false,
            }
          : null
    },
    onTouchMoveCapture(event: TouchEvent) {
      const touch = event.touches[0]
      const start = gesture.current
      if (!touch || !start) return
      const across = touch.clientX - start.x
      const down = touch.clientY - start.y
      if (Math.hypot(across, down) > isTap) start.moved = true
      if (start.onComposer && down > isSwipe && down > 1.5 * Math.abs(across)) {
        start.onComposer = false
        dismiss()
      }
    },
    onTouchEndCapture(event: TouchEvent) {
      const start = gesture.current
      if (!start || start.moved || start.onComposer || isInside(event.target, tappable)) return
      gesture.current = null
      if (!isUsable(event.target)) take(event)
    },
    onClickCapture(event: MouseEvent) {
      if (!document.documentElement.classList.contains('web-app') || !isWatching(event.target)) return
      const moved = gesture.current?.moved
      gesture.current = null
      if (moved || isInside(event.target, tappable)) return
      if (isUsable(event.target)) dismiss()
      else take(event)
    },
  }
}

function isInside(target: EventTarget, selector: string) {
  return target instanceof Element && Boolean(target.closest(selector))
}
