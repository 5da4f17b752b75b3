import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import type { DesktopBridge } from '#bridge/contract.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { account } from '#renderer/data/account.ts'
import { browserControl } from '#renderer/data/browser-control.ts'
import { closeBrowser, onBrowserDismissed, openBrowser } from '#renderer/data/cloud-computer.ts'
import { ofType, useLiveUpdates } from '#renderer/data/events.ts'
import { t } from '#renderer/data/texts.ts'
import { useLatest } from '#renderer/kit/use-latest.ts'
import type { HandoffAnswer } from '../finish-browser-handoff.ts'
import { createBrowserNotices } from './browser-notices.ts'
import { BrowserOverlay } from './browser-overlay.tsx'
import { BrowserPreview } from './browser-preview.tsx'
import { createDesktopBrowserSession } from './desktop-browser-session.ts'
import { isPending } from './handoffs.ts'
import './browser.css'

export type BrowserProps = {
  bot: Pick<Bot, 'id' | 'name'>
  /** The bot's requests for help in its browser, answered ones too. */
  handoffs: readonly ChatMessage[]
  /** Somebody asked to open the browser for one of them; a new nonce asks again. */
  request?: { message: ChatMessage; nonce: number }
  onRequestConsumed: () => void
  /** Hears whether the browser has a window of its own, as in a browser. */
  onOpenChange: (isOpen: boolean) => void
  /** Answers a request for help. A failure is shown here. */
  onFinish: (handoff: ChatMessage, answer: HandoffAnswer) => Promise<unknown>
}

/** The bot's browser in small, and over the whole window while the user watches or uses it. */
export function DesktopBrowser({
  bot,
  handoffs,
  request,
  onRequestConsumed,
  onFinish,
  bridge,
}: Omit<BrowserProps, 'onOpenChange'> & { bridge: DesktopBridge }) {
  const answer = useLatest(onFinish)
  const [session] = useState(() =>
    createDesktopBrowserSession(bot.id, {
      api: account().api,
      bridge,
      computer: { openBrowser, closeBrowser, onBrowserDismissed },
      control: browserControl(),
      notices: createBrowserNotices(bot.id),
      onFinish: (...given) => answer.current(...given),
    }),
  )
  const state = useStore(session.store)
  const { isExpanded, isBusy, isAttaching, isLost, snapshot } = state
  const section = useRef<HTMLElement>(null)
  const preview = useRef<HTMLButtonElement>(null)
  const name = t("{{v0}}'s browser", { v0: bot.name })

  useEffect(() => session.mount(), [session])
  useEffect(() => session.setHandoffs(handoffs), [session, handoffs])
  useLiveUpdates(session.refresh, ofType('resources'))

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is taken up once.
  useEffect(() => {
    if (!request) return
    void session.open(isPending(request.message))
    onRequestConsumed()
  }, [request?.nonce])

  const wasExpanded = useRef(false)
  useEffect(() => {
    // Whoever was typing goes on for a moment: there, no key does anything. A preview that is busy takes no focus.
    const place = isLost || isBusy ? section.current : preview.current
    if (wasExpanded.current && !isExpanded) place?.focus()
    wasExpanded.current = isExpanded
  }, [isExpanded, isLost, isBusy])

  return (
    <section ref={section} className="desktop-browser" tabIndex={-1}>
      <h2 className="group-heading">{name}</h2>
      <BrowserPreview
        ref={preview}
        label={t('Open {{v0}}', { v0: name })}
        snapshot={snapshot}
        starting={(isBusy && !isExpanded) || isAttaching}
        onOpen={() => void session.open(false)}
      />
      {isExpanded &&
        createPortal(<BrowserOverlay name={name} state={state} session={session} />, document.body)}
    </section>
  )
}
