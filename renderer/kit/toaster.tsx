import { CircleCheck, Info, LoaderCircle, OctagonX, TriangleAlert } from 'lucide-react'
import { type FocusEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react'
import { Toaster as Host, type ToasterProps } from 'sonner'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { t, useLocale } from '#renderer/data/texts.ts'
import { isReachable, tabbable } from './keep-tab-inside.ts'
import './toaster.css'

const icons = {
  success: <CircleCheck size={16} aria-hidden />,
  info: <Info size={16} aria-hidden />,
  warning: <TriangleAlert size={16} aria-hidden />,
  error: <OctagonX size={16} aria-hidden />,
  loading: <LoaderCircle size={16} aria-hidden />,
}

/** On a phone they begin below its bar, whose Back button stays free. */
const barHeight = 56
const above = createStore(() => ({ height: barHeight }))

/** For sheets as high as a phone's window: toasts begin so far down, below the sheet's own buttons, while one is open. */
export function useRoomAboveToasts(height: number) {
  useEffect(() => {
    above.setState({ height })
    return () => above.setState({ height: barHeight })
  }, [height])
}

/** Above the phone's keyboard, or its dock. */
const bottom =
  'calc(max(var(--keyboard-height, 0px), var(--size-dock)) + env(safe-area-inset-bottom, 0px) + 8px)'

/**
 * Leads whoever went into a toast back to where they were, by Tab or once there is nothing left to press. The host
 * would do that once all have gone, but also take the focus from wherever they write by then: so it hears of none.
 */
function useWayBack() {
  const frame = useRef<HTMLDivElement>(null)
  const before = useRef<HTMLElement>(null)
  /** Its key has called the keyboard from anywhere. Who comes by Tab goes on with it. */
  const isCalled = useRef(false)
  useEffect(() => {
    const watcher = new MutationObserver(() => {
      const { activeElement } = document
      // The toast of a pressed button may stay to tell how that goes.
      if (frame.current?.querySelector('button') || frame.current?.contains(activeElement)) return
      if (activeElement === document.body) before.current?.focus({ preventScroll: true })
      before.current = null
    })
    if (frame.current) watcher.observe(frame.current, { subtree: true, childList: true })
    return () => watcher.disconnect()
  }, [])
  return {
    ref: frame,
    onFocusCapture(event: FocusEvent<HTMLElement>) {
      event.stopPropagation()
      const { currentTarget, target, relatedTarget } = event
      if (currentTarget.contains(relatedTarget)) return
      isCalled.current = !isReachable(target)
      // It comes from nowhere after a button that has gone once it was pressed: the way back stays the same.
      if (relatedTarget instanceof HTMLElement) before.current = relatedTarget
    },
    /**
     * Whoever presses a button with the mouse or a finger goes on writing where they were. A notice leads elsewhere,
     * and some fields save only when they are left.
     */
    onMouseDown(event: MouseEvent<HTMLElement>) {
      const isButton = event.target instanceof Element && event.target.closest('button:not(.notice *)')
      if (isButton) event.preventDefault()
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (event.key !== 'Tab' || event.defaultPrevented || !isCalled.current) return
      const controls: EventTarget[] = tabbable(event.currentTarget)
      const next = controls.indexOf(event.target) + (event.shiftKey ? -1 : 1)
      if (controls[next]) return
      before.current?.focus({ preventScroll: true })
      if (document.activeElement === before.current) event.preventDefault()
    },
  }
}

/**
 * Where toasts appear. The page's root mounts one; a view that covers the window may mount another with an `id`
 * of its own, which shows only the toasts posted with that id.
 */
export function Toaster(settings: ToasterProps) {
  useLocale()
  const { height } = useStore(above)
  const top = `calc(env(safe-area-inset-top, 0px) + ${height}px)`
  return (
    <div {...useWayBack()}>
      <Host
        theme="dark"
        position="top-center"
        offset={{ top: 48, bottom }}
        mobileOffset={{ top, bottom, left: 16, right: 16 }}
        swipeDirections={['top', 'left', 'right']}
        duration={12_000}
        gap={8}
        className="app-toaster"
        icons={icons}
        containerAriaLabel={t('Notifications')}
        // The look is ours alone: toaster.css
        toastOptions={{ unstyled: true }}
        {...settings}
      />
    </div>
  )
}
