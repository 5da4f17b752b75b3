/*
 * Creates one session and one screen for a bot and ties them to the page. Window messages, network
 * and visibility events go into the screen; the session's store gives back an HTML document with a
 * revision, and each revision gets a new sandboxed frame. When the user is done, the step from
 * createBrowserStep looks up the conversation's handoffs and callbacks at that moment, not those
 * of the first render.
 */
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Bot } from '#common/records/bot.ts'
import { useApi } from '#renderer/data/account.ts'
import { browserControl } from '#renderer/data/browser-control.ts'
import { useLatest } from '#renderer/kit/use-latest.ts'
import { createBrowserScreen } from './browser-screen.ts'
import { createBrowserSession } from './browser-session.ts'
import { type BrowserConversation, createBrowserStep } from './finish-browser-step.ts'
import { MobileBrowserView } from './mobile-browser-view.tsx'

type MobileBrowserProps = BrowserConversation & { bot: Bot; onClose: () => void }

/** A bot's browser on the phone's whole screen. */
export function MobileBrowser({ bot, onClose, ...conversation }: MobileBrowserProps) {
  const { handoffs } = conversation
  const api = useApi()
  const latest = useLatest(conversation)
  // Kept in state so that later renders reuse the same pair. The bot's id and the api are taken
  // from the first render, so another bot needs a new mount.
  const [{ session, screen }] = useState(() => {
    const onFinish = createBrowserStep(bot.id, api, () => latest.current)
    const session = createBrowserSession({ bot: bot.id, api, control: browserControl(), onFinish })
    return { session, screen: createBrowserScreen(session) }
  })

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    addEventListener('message', screen.receive, { signal })
    addEventListener('online', screen.connectSoon, { signal })
    document.addEventListener(
      'visibilitychange',
      () => screen.setVisible(document.visibilityState === 'visible'),
      { signal },
    )
    // The listeners are attached first, so whatever mounting sets off already finds them. The
    // cleanup removes all three through the one signal and then unmounts the screen.
    const unmount = screen.mount()
    return () => {
      listening.abort()
      unmount()
    }
  }, [screen])
  // An effect of its own, so that new handoffs reach the screen without unmounting and mounting it
  // again.
  useEffect(() => screen.setHandoffs(handoffs), [screen, handoffs])

  const { html, revision } = useStore(session.store)
  return (
    <MobileBrowserView bot={bot} screen={screen} session={session} onClose={onClose}>
      {html && (
        // A document speaks only for itself, so each has a frame of its own.
        <ViewerFrame key={revision} html={html} onWindow={screen.setFrame} />
      )}
    </MobileBrowserView>
  )
}

/**
 * onWindow gets null when the frame goes. The ref callback is a new function in each render, so a
 * further render also reports null and then the window again.
 */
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
        // The first load finds false and posts the document; the load that this causes finds true
        // and stops. Without the mark, each load would post it again.
        isFilled.current = true
        // A sandbox without allow-same-origin gives the frame an opaque origin, which can't be
        // named as a target, so '*' is needed for the message to arrive.
        currentTarget.contentWindow?.postMessage({ browserDocument: html }, '*')
      }}
    />
  )
}
