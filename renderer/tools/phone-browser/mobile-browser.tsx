import { Check, ChevronLeft, Clipboard, Keyboard, Undo2 } from 'lucide-react'
import {
  type MouseEvent,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { useApi } from '#renderer/data/account.ts'
import { browserControl } from '#renderer/data/browser-control.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { isPending } from '#renderer/tools/browser/desktop-browser-session.ts'
import { BrowserHelp } from './browser-help.tsx'
import { createBrowserScreen } from './browser-screen.ts'
import { createBrowserSession } from './browser-session.ts'
import { useConnectingLabel } from './use-connecting-label.ts'
import { useVisualViewport } from './use-visual-viewport.ts'
import './mobile-browser.css'

type MobileBrowserProps = {
  bot: Bot
  /** The bot's requests for help in its browser, answered ones too. */
  handoffs: readonly ChatMessage[]
  /** Answers such a request. */
  onAnswer: (handoff: ChatMessage) => Promise<unknown>
  /** The bot has been told that the user is done. */
  onFinish: () => unknown
  onClose: () => void
}

/** A bot's browser on the phone's whole screen. English only, as is what it shows. */
export function MobileBrowser({ bot, handoffs, onAnswer, onFinish, onClose }: MobileBrowserProps) {
  const api = useApi()
  const latest = useRef({ handoffs, onAnswer, onFinish })
  useLayoutEffect(() => {
    latest.current = { handoffs, onAnswer, onFinish }
  })
  const [{ session, screen }] = useState(() => {
    const request_id = crypto.randomUUID()
    async function finish() {
      const { handoffs, onAnswer, onFinish } = latest.current
      const handoff = handoffs.find(isPending)
      if (handoff) return onAnswer(handoff)
      const limit = { timeoutMs: timeLimits.browser }
      await api(requestPath('bots', bot.id, 'browser-done'), 'POST', { request_id }, limit)
      onFinish()
    }
    const session = createBrowserSession({ bot: bot.id, api, control: browserControl(), onFinish: finish })
    return { session, screen: createBrowserScreen(session) }
  })

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    addEventListener('message', screen.receive, { signal })
    document.addEventListener(
      'visibilitychange',
      () => screen.setVisible(document.visibilityState === 'visible'),
      { signal },
    )
    const unmount = screen.mount()
    return () => {
      listening.abort()
      unmount()
    }
  }, [screen])
  useEffect(() => screen.setHandoffs(handoffs), [screen, handoffs])
  useLayoutEffect(() => {
    const app = document.getElementById('root')
    if (app) app.inert = true
    return () => {
      if (app) app.inert = false
    }
  }, [])

  const { isReady, viewError, isLeaving } = useStore(screen.store)
  const { html, revision, error, hasFinished, isControlling } = useStore(session.store)
  const label = useConnectingLabel(!isReady && !error && !viewError)
  const viewport = useVisualViewport()
  const [isHelpOpen, setHelpOpen] = useState(false)
  const [isKeyboardUp, setKeyboardUp] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  const hideKeyboard = () => field.current?.blur()

  async function leave() {
    hideKeyboard()
    if (await screen.leave()) onClose()
  }

  return createPortal(
    <div
      className="mobile-browser"
      role="dialog"
      aria-modal="true"
      aria-label={`${bot.name}’s Browser`}
      style={{ '--viewport-top': `${viewport.top}px`, '--viewport-height': `${viewport.height}px` }}
      {...keptInside}
    >
      <div className="viewport">
        {html && (
          // A document speaks only for itself, so each has a frame of its own.
          <ViewerFrame key={revision} html={html} onWindow={screen.setFrame} />
        )}
        {!isReady && (
          <div className="cover" role="status">
            <LoadingSpinner size={24} />
            {label}
          </div>
        )}
        {error && (isReady || isLeaving) && <p role="alert">{error}</p>}
      </div>
      <header>
        <IconButton title="Back to chat" onClick={leave}>
          <ChevronLeft aria-hidden />
        </IconButton>
        <span className="bot-pill">
          <Avatar bot={bot} />
          <strong>{bot.name}</strong>
        </span>
        <IconButton
          title="Browser help"
          onClick={() => {
            hideKeyboard()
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
          if (!event.nativeEvent.isComposing && screen.press(event.key)) event.preventDefault()
        }}
      />
      <footer>
        {isControlling || hasFinished ? (
          <ControlButtons
            screen={screen}
            session={session}
            field={field}
            isKeyboardUp={isKeyboardUp}
            onClose={onClose}
          />
        ) : (
          <TakeControl screen={screen} session={session} field={field} />
        )}
      </footer>
      {isHelpOpen && <BrowserHelp onClose={() => setHelpOpen(false)} />}
    </div>,
    document.body,
  )
}

type ViewerFrameProps = { html: string; onWindow: (window: Window | null) => void }

/** A document of the browser service, which runs its scripts without any access to this page. */
function ViewerFrame({ html, onWindow }: ViewerFrameProps) {
  const isFilled = useRef(false)
  return (
    <iframe
      ref={(frame) => onWindow(frame?.contentWindow ?? null)}
      title="Browser viewport"
      sandbox="allow-scripts"
      src="browser-viewer.html"
      onLoad={({ currentTarget }) => {
        // It loads once more with what it is given.
        if (isFilled.current) return
        isFilled.current = true
        currentTarget.contentWindow?.postMessage({ browserDocument: html }, '*')
      }}
    />
  )
}

/** Touches here are none for the conversation, in whose tree this stands. */
const stop = (event: SyntheticEvent) => event.stopPropagation()
const keptInside = {
  onClick: stop,
  onPointerDown: stop,
  onPointerMove: stop,
  onPointerUp: stop,
  onTouchStart: stop,
  onTouchMove: stop,
  onTouchEnd: stop,
}

type ControlsProps = {
  screen: ReturnType<typeof createBrowserScreen>
  session: ReturnType<typeof createBrowserSession>
  field: RefObject<HTMLTextAreaElement | null>
}

function TakeControl({ screen, session, field }: ControlsProps) {
  const isReady = useStore(screen.store, ({ isReady }) => isReady)
  const isBusy = useStore(session.store, ({ isBusy }) => isBusy)
  const isTaking = isBusy && isReady
  return (
    <button
      type="button"
      className="button primary large"
      disabled={!isReady || isBusy}
      aria-busy={isTaking}
      onClick={async () => {
        // A phone shows its keyboard only within the tap.
        field.current?.focus({ preventScroll: true })
        if (!(await screen.take())) field.current?.blur()
      }}
    >
      {isTaking && <LoadingSpinner size={20} />}
      {isTaking ? 'Taking control' : 'Take Control'}
    </button>
  )
}

type ControlButtonsProps = ControlsProps & { isKeyboardUp: boolean; onClose: () => void }

/** None of them takes the focus, so the keyboard stays where it is. */
function ControlButtons({ screen, session, field, isKeyboardUp, onClose }: ControlButtonsProps) {
  const hasPasted = useStore(screen.store, ({ hasPasted }) => hasPasted)
  const { isBusy, isFinishing, hasFinished } = useStore(session.store)
  const keepFocus = (event: MouseEvent) => event.preventDefault()
  return (
    <>
      <IconButton
        title={hasPasted ? 'Pasted' : 'Paste from Phone'}
        disabled={hasFinished}
        onMouseDown={keepFocus}
        onClick={screen.paste}
      >
        {hasPasted ? <Check aria-hidden /> : <Clipboard aria-hidden />}
      </IconButton>
      <button
        type="button"
        className="button primary large"
        disabled={isBusy || isFinishing}
        aria-busy={isFinishing}
        onMouseDown={keepFocus}
        onClick={async () => {
          if (!(await screen.finish())) return
          field.current?.blur()
          onClose()
        }}
      >
        {isFinishing ? <LoadingSpinner size={20} /> : <Undo2 aria-hidden />}
        I’m done
      </button>
      <IconButton
        title={isKeyboardUp ? 'Hide keyboard' : 'Show keyboard'}
        disabled={hasFinished}
        onMouseDown={keepFocus}
        onClick={() => (isKeyboardUp ? field.current?.blur() : field.current?.focus({ preventScroll: true }))}
      >
        <Keyboard aria-hidden />
      </IconButton>
    </>
  )
}
