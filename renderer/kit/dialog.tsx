import { X } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { BrowserBack } from './browser-back.tsx'
import { ErrorBoundary } from './error-boundary.tsx'
import { IconButton } from './icon-button.tsx'
import { keepTabInside, tabbable } from './keep-tab-inside.ts'
import { useDrawerSwipe } from './phone/use-drawer-swipe.ts'
import { findOpeners, keepOpeners, returnFocus } from './return-focus.ts'
import { useLatest } from './use-latest.ts'
import './dialog.css'

type DialogProps = {
  /** The dialog's accessible name. */
  title?: string
  /** Sizes and styles the panel. */
  className?: string
  /** Whether the first field gets the focus, or the panel itself. */
  focusInput?: boolean
  showClose?: boolean
  onClose?: () => void
  /** When the phone user dragged the panel out of view. */
  onSwipeClose?: () => void
  children?: ReactNode
}

/** A modal dialog, where the caller renders it. On a phone it is a sheet that can be dragged down. */
export function Dialog({
  title,
  className = '',
  focusInput = true,
  showClose = true,
  onClose,
  onSwipeClose = onClose,
  children,
}: DialogProps) {
  useLocale()
  const panel = useRef<HTMLDivElement>(null)
  // Read before the content is on the page: a field that focuses itself there would pass for the opener.
  const [openers] = useState(findOpeners)

  const swipeClose = useLatest(onSwipeClose)
  useDrawerSwipe(panel, swipeClose)

  const moveFocusInside = useEffectEvent(() => {
    if (panel.current) focusFirst(panel.current, focusInput)
  })
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (panel.current) handleKey(event, panel.current, onClose)
  })
  useEffect(() => {
    if (panel.current) keepOpeners(panel.current, openers)
    // The content's code may still be on its way: until it is there, the panel has the focus.
    const content = new MutationObserver(() => moveFocusInside())
    const frame = requestAnimationFrame(() => {
      moveFocusInside()
      if (!panel.current || document.activeElement !== panel.current) return
      content.observe(panel.current, { subtree: true, childList: true })
      panel.current.addEventListener('focusout', () => content.disconnect(), { once: true })
    })
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    document.addEventListener('keydown', listener, { capture: true })
    return () => {
      cancelAnimationFrame(frame)
      content.disconnect()
      document.removeEventListener('keydown', listener, { capture: true })
      returnFocus(openers)
    }
  }, [openers])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and the close button.
    <div
      className="overlay"
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // The press would take the focus from the opener, which gets it back now.
        event.preventDefault()
        onClose?.()
      }}
    >
      {onClose && <BrowserBack leave={onClose} />}
      <div
        ref={panel}
        className={`modal ${className}`}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
      >
        <ErrorBoundary>{children}</ErrorBoundary>
        {showClose && (
          <IconButton className="modal-close small" title={t('Close')} onClick={() => onClose?.()}>
            <X size={17} aria-hidden />
          </IconButton>
        )}
      </div>
    </div>
  )
}

/** What a dialog shows above itself and what handles its own keys. */
const popover = '[data-dialog-popover]'
const openPopover = `${popover}, [popover]:popover-open, [aria-haspopup][aria-expanded="true"]`

function focusFirst(panel: HTMLElement, focusInput: boolean) {
  if (!focusInput) return panel.focus()
  const marked = panel.querySelector<HTMLElement>('[autofocus]')
  // React focuses what is marked itself and leaves no mark.
  if (!marked && panel.contains(document.activeElement) && document.activeElement !== panel) return
  const reachable = tabbable(panel)
  const field = reachable.find((control) => control.matches('input, textarea'))
  const button = reachable.find((control) => control.matches('button:not(.modal-close)'))
  ;(marked ?? field ?? button ?? panel).focus()
}

/** Toasts lie over the dialog, and Alt+T leads to them. */
const isInToast = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[data-sonner-toaster]') !== null

function handleKey(event: KeyboardEvent, panel: HTMLElement, onClose: (() => void) | undefined) {
  // Most keys only write text, and to look for another dialog takes its time on a long page.
  if (event.key !== 'Escape' && event.key !== 'Tab') return
  // Both belong to the input method while it composes.
  if (event.isComposing || document.querySelector('[role="alertdialog"]')) return
  // Of two dialogs, the keys belong to the one on top.
  if ([...document.querySelectorAll('[aria-modal="true"]')].at(-1) !== panel) return
  if (event.target instanceof Element && event.target.closest(popover)) return

  if (event.key === 'Escape') {
    // What is typed there goes first.
    if (event.target instanceof Element && event.target.closest('[data-discards-by-escape]')) return
    if ([...panel.querySelectorAll(openPopover)].some((element) => element.checkVisibility())) return
    event.preventDefault()
    event.stopPropagation()
    onClose?.()
  } else if (!isInToast(event.target)) keepTabInside(event, panel)
}
