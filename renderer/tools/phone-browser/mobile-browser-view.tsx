/*
 * Draws a dialog over the whole page: the remote page as children, a cover until that is ready, a
 * header, and a footer that depends on who has control. A textarea is the bridge to the phone's
 * keyboard. Focusing it brings the keyboard up, its text and keys go to the screen, and focusing
 * the panel instead puts the keyboard away. Screen and session supply the shared state through
 * their stores; local state holds only whether the help is open and whether the field has the
 * focus.
 */
import { ChevronLeft } from 'lucide-react'
import { type ReactNode, type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import type { Bot } from '#common/records/bot.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { BrowserBack } from '#renderer/kit/browser-back.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { useVisualViewport } from '#renderer/kit/phone/use-visual-viewport.ts'
import { findOpeners, returnFocus } from '#renderer/kit/return-focus.ts'
import { useCoveredPage } from '../use-covered-page.ts'
import { BrowserHelp } from './browser-help.tsx'
import type { BrowserScreen } from './browser-screen.ts'
import type { BrowserSession } from './browser-session.ts'
import { ControlButtons, TakeControl } from './control-buttons.tsx'
import { useConnectingLabel } from './use-connecting-label.ts'
import './mobile-browser.css'

type MobileBrowserViewProps = {
  bot: Pick<Bot, 'name' | 'color' | 'avatar'>
  screen: BrowserScreen
  session: BrowserSession
  onClose: () => void
  /** What shows the remote page. */
  children?: ReactNode
}

/** What lies around and over the remote page. English only, as is that. */
export function MobileBrowserView({ bot, screen, session, onClose, children }: MobileBrowserViewProps) {
  const { isReady, viewError, leaving } = useStore(screen.store)
  const { error, hasFinished, isControlling } = useStore(session.store)
  // An error from either store passes false, so the label falls back to 'Connecting…' and promises
  // nothing about a few seconds.
  const label = useConnectingLabel(!isReady && !error && !viewError)
  const viewport = useVisualViewport()
  const [isHelpOpen, setHelpOpen] = useState(false)
  // Follows the field's focus and blur events, not the calls to show and hide, so it also notices
  // a blur that comes from elsewhere.
  const [isKeyboardUp, setKeyboardUp] = useState(false)
  const panel = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const keyboard = {
    isUp: isKeyboardUp,
    show: () => field.current?.focus({ preventScroll: true }),
    // Keys that nobody waits for stay in here.
    hide: () => panel.current?.focus({ preventScroll: true }),
  }
  useModal()
  // Whoever goes on typing would take it for written.
  useLayoutEffect(() => {
    // Runs on mount too, so the focus starts on the panel unless control is already held. Later,
    // losing control takes the focus out of the text field.
    if (!isControlling) panel.current?.focus({ preventScroll: true })
  }, [isControlling])

  /** An answer that comes after the screen has closed must not close the next one. */
  const close = () => panel.current && onClose()
  // Shared by BrowserBack and the header's button. The view closes only if the screen's answer is
  // truthy and the panel is still mounted when it arrives.
  async function leave() {
    keyboard.hide()
    if (await screen.leave()) close()
  }

  // In the DOM this hangs under the body, but React still passes its events up to the component's
  // React parents, which is why keptInside is needed. The tabIndex of -1 lets code focus the
  // panel; without it, hiding the keyboard by moving the focus there would do nothing.
  return createPortal(
    <div
      ref={panel}
      className="mobile-browser"
      role="dialog"
      aria-modal="true"
      aria-label={`${bot.name}’s Browser`}
      tabIndex={-1}
      style={{ '--viewport-top': `${viewport.top}px`, '--viewport-height': `${viewport.height}px` }}
      {...keptInside}
    >
      <BrowserBack leave={leave} />
      <div className="viewport">
        {children}
        {!isReady && (
          <div className="cover" role="status">
            <LoadingSpinner size={24} />
            {label}
          </div>
        )}
        {error && (isReady || leaving || hasFinished) && <p role="alert">{error}</p>}
      </div>
      <header>
        <IconButton title="Back to chat" aria-busy={leaving === 'waiting'} onClick={leave}>
          <ChevronLeft aria-hidden />
          {leaving === 'waiting' && <LoadingSpinner size={44} />}
        </IconButton>
        <span className="bot-pill">
          <Avatar bot={bot} />
          <strong>{bot.name}</strong>
        </span>
        <IconButton
          title="Browser help"
          onClick={() => {
            // Takes the focus from the text field first, so that typing doesn't go on into the
            // remote page behind the help.
            keyboard.hide()
            setHelpOpen(true)
          }}
        >
          ?
        </IconButton>
      </header>
      <textarea
        ref={field}
        aria-label="Type in browser"
        autoCapitalize="off"
        autoCorrect="off"
        autoComplete="off"
        spellCheck={false}
        onFocus={() => setKeyboardUp(true)}
        onBlur={() => setKeyboardUp(false)}
        onChange={({ currentTarget }) => screen.type(currentTarget.value)}
        onKeyDown={(event) => {
          // Keys of a running composition belong to the input method, so the screen isn't asked
          // about them. For the others, the default is cancelled only if the screen takes the key:
          // a Tab that it takes doesn't move the focus out of the field.
          if (!event.nativeEvent.isComposing && screen.press(event.key)) event.preventDefault()
        }}
      />
      <footer>
        {isControlling || hasFinished ? (
          <ControlButtons screen={screen} session={session} keyboard={keyboard} onClose={close} />
        ) : (
          <TakeControl screen={screen} session={session} keyboard={keyboard} />
        )}
      </footer>
      {isHelpOpen && <BrowserHelp onClose={() => setHelpOpen(false)} />}
    </div>,
    document.body,
  )
}

/** Puts the page behind it out of reach for as long as it is there, and returns the focus. */
function useModal() {
  // The initializer runs in the first render, before the layout effect of the view moves the focus
  // into the panel. The effect below has nothing but a cleanup, so the focus goes back when the
  // view unmounts.
  const [openers] = useState(findOpeners)
  useCoveredPage()
  useEffect(() => () => returnFocus(openers), [openers])
}

/** Touches and keys here are none for the conversation, in whose tree this stands. */
const stop = (event: SyntheticEvent) => event.stopPropagation()
/**
 * Spread on the outermost element, so handlers further inside have run by then; only the way up to
 * the React parents is cut.
 */
const keptInside = {
  onClick: stop,
  onKeyDown: stop,
  onPointerDown: stop,
  onPointerMove: stop,
  onPointerUp: stop,
  onTouchStart: stop,
  onTouchMove: stop,
  onTouchEnd: stop,
}
