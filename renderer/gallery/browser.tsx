/*
 * Shows the controls and previews of a bot's browser, and the overlay around its remote screen,
 * without any session running. Each view starts from one resting state and overrides only the
 * fields that matter to it. The session methods do nothing, so pressing a button never moves a
 * view on to another state.
 */
import type { ReactElement } from 'react'
import { createPortal } from 'react-dom'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { BrowserOverlay } from '#renderer/tools/browser/browser-overlay.tsx'
import { BrowserPreview } from '#renderer/tools/browser/browser-preview.tsx'
import type { DesktopBrowserState } from '#renderer/tools/browser/desktop-browser-session.ts'
import { WebBrowserControls } from '#renderer/tools/browser/web-browser.tsx'
import type { WebBrowserState } from '#renderer/tools/browser/web-browser-session.ts'
import './browser.css'

const nothing = () => {}
/**
 * For session methods that return a promise; it resolves at once.
 */
const later = async () => {}
const bot = { name: 'Travel' }
/** What the bot's browser shows. */
export const remotePage =
  'data:image/svg+xml,' +
  encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1280 800"><rect width="1280" height="800" fill="#fff"/>
  <rect width="1280" height="84" fill="#e9eaee"/><rect x="96" y="200" width="620" height="48" rx="10" fill="#f1f2f5"/>
  <rect x="96" y="280" width="1088" height="80" rx="12" fill="#f8f8fa"/><rect x="96" y="376" width="1088" height="80" rx="12" fill="#eef4ff"/></svg>`,
  )

/**
 * Still pending, so the views that receive it show a request waiting for the user.
 */
const handoff: ChatMessage = {
  id: 'h',
  role: 'assistant',
  kind: 'browser_handoff',
  content: 'The site asks for your password. Please sign in, then I’ll carry on from there.',
  created_at: '2026-01-01T09:00:00Z',
  data: { handoff_id: 'h', status: 'pending' },
}

/**
 * The full state with everything off. A field added to `WebBrowserState` needs its default here,
 * and the views below then inherit it.
 */
const resting: WebBrowserState = {
  isOpened: false,
  isControlling: false,
  isBusy: false,
  isFinishing: false,
  isUnfinished: false,
  error: '',
  handoff: undefined,
}

/** What a browser shows of a bot's browser, and the small screen of the desktop app. */
function Panes() {
  const session = { open: later, release: later, finish: later }
  // From untouched through a handoff, first waiting and then taken over, to watching, being busy
  // and a failed release.
  const states: Partial<WebBrowserState>[] = [
    {},
    { handoff },
    { handoff, isOpened: true, isControlling: true },
    { isOpened: true },
    { isBusy: true },
    { isControlling: true, error: 'Could not release control. Use Release control to retry.' },
  ]
  // The key is the state written as JSON, so two equal entries in `states` would clash.
  return (
    <main className="browser-panes">
      {states.map((state) => (
        <WebBrowserControls
          key={JSON.stringify(state)}
          bot={bot}
          state={{ ...resting, ...state }}
          session={session}
        />
      ))}
      <BrowserPreview label="Open Travel’s browser" snapshot={remotePage} onOpen={nothing} />
      <BrowserPreview label="Start Travel’s browser" snapshot={remotePage} starting onOpen={nothing} />
    </main>
  )
}

/** Around the remote screen, which the desktop app's main process lays over the window. */
function Overlay(state: Partial<DesktopBrowserState>) {
  // Later spreads win: the resting values, then those of an expanded and attached screen, then the
  // props. `<Overlay isBusy />` therefore changes that one field.
  const watching = { ...resting, isExpanded: true, isAttaching: false, isLost: false, snapshot: remotePage }
  // Placed directly in the body, so the styles and clipping of the surrounding page elements don't
  // confine it.
  return createPortal(
    <BrowserOverlay
      name="Travel's browser"
      state={{ ...watching, ...state }}
      session={{ takeOver: nothing, resume: later, release: later, finish: later, collapse: later }}
    />,
    document.body,
  )
}

/**
 * The handoff screen is also in control; without the handoff it would equal the controlled one.
 */
export const browserScreens: Record<string, ReactElement> = {
  'browser-panes': <Panes />,
  'browser-watched': <Overlay />,
  'browser-taking-control': <Overlay isBusy />,
  'browser-controlled': <Overlay isControlling />,
  'browser-handoff': <Overlay isControlling handoff={handoff} />,
}
