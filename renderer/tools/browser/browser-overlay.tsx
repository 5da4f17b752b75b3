/*
 * Draws the toolbar, the handoff bar and the notices around a bot's browser while it covers the
 * window. It keeps no state of the browser itself: everything shown derives from the session's
 * state, and buttons and keys call the session's methods. As long as it is mounted it takes every
 * key that reaches the window, closes on Escape and leads Tab round its own controls. Focus moves
 * to a fitting button whenever control has changed hands.
 */
import { Minimize2, MousePointer2, MousePointer2Off, Undo2 } from 'lucide-react'
import { useEffect, useEffectEvent, useRef } from 'react'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { useCoveredPage } from '../use-covered-page.ts'
import { overlayToaster } from './browser-notices.ts'
import type { DesktopBrowserSession, DesktopBrowserState } from './desktop-browser-session.ts'
import './browser-overlay.css'

type BrowserOverlayProps = {
  name: string
  state: DesktopBrowserState
  session: Pick<DesktopBrowserSession, 'takeOver' | 'resume' | 'release' | 'finish' | 'collapse'>
}

/** What surrounds the remote screen while it fills the window. The screen itself is the main process's and lies on top. */
export function BrowserOverlay({ name, state, session }: BrowserOverlayProps) {
  const { isBusy, isControlling, isFinishing, isUnfinished, handoff, snapshot } = state
  // Work that is neither under control nor a finish; the toolbar then has this text in place of
  // the button that takes control.
  const isTakingControl = isBusy && !isControlling && !isFinishing
  const overlay = useRef<HTMLDivElement>(null)
  const exit = useRef<HTMLButtonElement>(null)
  const release = useRef<HTMLButtonElement>(null)

  // An effect event sees the current isControlling and session at each key, though the listener
  // below is added just once.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // No shortcut may change what nobody sees.
    event.stopImmediatePropagation()
    if (event.key === 'F6' && isControlling) void session.resume()
    // Other keys keep their default action, so Enter and Space still press the focused button.
    if (event.key !== 'Escape' && event.key !== 'Tab') return
    event.preventDefault()
    if (event.key === 'Escape') void session.collapse()
    else if (overlay.current) moveFocus(overlay.current, event.shiftKey ? -1 : 1)
  })
  // Listening on the window in the capture phase gets a key before the elements underneath do.
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    addEventListener('keydown', listener, { capture: true })
    // The removal needs the same function and the same capture setting, or the listener would
    // outlive the overlay.
    return () => removeEventListener('keydown', listener, { capture: true })
  }, [])

  useCoveredPage()
  // Under control the keyboard belongs to the remote screen. F6 leads from there to what has the focus here.
  const focusedFor = useRef<boolean>(undefined)
  useEffect(() => {
    // While busy the release button is disabled and couldn't take the focus, so the move waits
    // until the work ends. The ref starts as undefined, which differs from false too, so the first
    // idle run sets the focus. Later work that leaves control as it was doesn't pull the focus
    // away from where the user has put it.
    if (isBusy || focusedFor.current === isControlling) return
    focusedFor.current = isControlling
    const button = isControlling ? release : exit
    button.current?.focus()
  }, [isBusy, isControlling])

  return (
    <div
      ref={overlay}
      className={isControlling ? 'browser-overlay controlling' : 'browser-overlay'}
      role="dialog"
      aria-modal="true"
      aria-label={name}
    >
      <Toaster id={overlayToaster} offset={{ top: 4 }} style={{ '--width': '420px' }} />
      <header className="browser-toolbar window-drag-strip">
        {isTakingControl && <span role="status">{t('Taking control…')}</span>}
        {/* A click into the screen does the same, but not for the keyboard. */}
        {!isControlling && !isBusy && (
          <button type="button" className="button quiet" onClick={session.takeOver}>
            <MousePointer2 aria-hidden />
            {t('Take control')}
          </button>
        )}
        {isControlling && (
          <button
            ref={release}
            type="button"
            className="button quiet"
            aria-keyshortcuts="F6"
            disabled={isBusy}
            onClick={() => void session.release()}
          >
            <MousePointer2Off aria-hidden />
            {t('Release control')}
            <kbd aria-hidden>F6</kbd>
          </button>
        )}
        {!handoff && (isControlling || isFinishing || isUnfinished) && (
          <button
            type="button"
            className="button primary"
            disabled={isBusy}
            onClick={() => void session.finish('done')}
          >
            {isFinishing ? <LoadingSpinner /> : <Undo2 aria-hidden />}
            {t('I’m done')}
          </button>
        )}
        <IconButton
          ref={exit}
          title={t('Exit fullscreen (Esc)')}
          aria-label={t('Exit fullscreen')}
          onClick={() => void session.collapse()}
        >
          <Minimize2 aria-hidden />
        </IconButton>
      </header>
      {handoff && (
        <div className="browser-handoff-bar">
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
          <p tabIndex={0}>{handoff.content}</p>
          <button
            type="button"
            className="button quiet"
            disabled={isBusy}
            onClick={() => void session.finish('skipped')}
          >
            {t('Skip this step')}
          </button>
          <button
            type="button"
            className="button primary"
            disabled={isBusy}
            onClick={() => void session.finish('done')}
          >
            {isFinishing && <LoadingSpinner />}
            {t("I'm done, continue")}
          </button>
        </div>
      )}
      {isBusy && snapshot && (
        <img className={handoff ? 'still below-handoff' : 'still'} src={snapshot} alt="" draggable={false} />
      )}
    </div>
  )
}

/** Goes round among what can be used, from outside to the first or the last. */
function moveFocus(overlay: HTMLElement, step: 1 | -1) {
  // Looked up at each key press, since buttons come, go and are disabled with the state. The
  // handoff text is a stop as well, because the keyboard scrolls it.
  const stops = [...overlay.querySelectorAll<HTMLElement>('button:enabled, .browser-handoff-bar > p')]
  const focused = stops.findIndex((stop) => stop.matches(':focus'))
  // With three stops, going on from the last gives 3 % 3 = 0, the first; going back from the first
  // gives -1, which at() reads as the last. With no focus among them, forward gives 0, but
  // backward would give -2, the middle one, hence the case of its own.
  const next = focused < 0 && step < 0 ? -1 : (focused + step) % stops.length
  // Without any stop the remainder is NaN, at() finds nothing and the focus stays.
  stops.at(next)?.focus()
}
