import { type ReactElement, type ReactNode, useState } from 'react'
import { createStore } from 'zustand/vanilla'
import { BrowserHelp } from '#renderer/tools/phone-browser/browser-help.tsx'
import { type BrowserScreenState, createBrowserScreen } from '#renderer/tools/phone-browser/browser-screen.ts'
import {
  type BrowserSessionState,
  createBrowserSession,
} from '#renderer/tools/phone-browser/browser-session.ts'
import { MobileBrowserView } from '#renderer/tools/phone-browser/mobile-browser-view.tsx'
import { remotePage } from './browser.tsx'

const nothing = () => {}
const never = () => new Promise<never>(nothing)
const control = { store: createStore(() => ({})), isTaken: () => false, take: never, release: never }
const bot = { name: 'Travel', color: '#79b9cf', avatar: '' }

/** The phone's whole screen with a bot's browser, in a state that nothing changes. */
function Phone({
  isReady = true,
  hasPasted = false,
  children,
  ...state
}: Partial<BrowserScreenState & BrowserSessionState> & { children?: ReactNode }) {
  const [{ session, screen }] = useState(() => {
    const session = createBrowserSession({ bot: 'travel', api: never, control, onFinish: never })
    session.store.setState({ isBusy: false, ...state })
    const screen = createBrowserScreen(session)
    screen.store.setState({ isReady, hasPasted })
    return { session, screen }
  })
  return (
    <MobileBrowserView bot={bot} screen={screen} session={session} onClose={nothing}>
      <img src={remotePage} alt="" className="remote-page" />
      {children}
    </MobileBrowserView>
  )
}

export const phoneBrowserScreens: Record<string, ReactElement> = {
  'phone-browser-connecting': <Phone isReady={false} isBusy />,
  'phone-browser-watching': <Phone />,
  'phone-browser-taking-control': <Phone isBusy />,
  'phone-browser-controlling': <Phone isControlling />,
  'phone-browser-pasted': <Phone isControlling hasPasted />,
  'phone-browser-finishing': <Phone isBusy isFinishing hasFinished />,
  'phone-browser-failed': (
    <Phone
      isControlling
      error="Could not read your clipboard. Allow clipboard access, or use Paste on your keyboard."
    />
  ),
  'phone-browser-help': (
    <Phone isControlling>
      <BrowserHelp onClose={nothing} />
    </Phone>
  ),
}
