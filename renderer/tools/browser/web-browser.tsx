/*
 * Draws the controls for a bot's browser and ties them to a session that does the work. WebBrowser
 * creates the session, mounts it, feeds it the requests for help and tells its parent whether the
 * browser is in use. WebBrowserControls gets the session's state as a plain value and turns clicks
 * into open, release and finish. The results come back through the session's store, which renders
 * the controls again.
 */
import { MousePointer2, MousePointer2Off, Undo2 } from 'lucide-react'
import { type Ref, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Bot } from '#common/records/bot.ts'
import { account } from '#renderer/data/account.ts'
import { browserControl } from '#renderer/data/browser-control.ts'
import { t } from '#renderer/data/texts.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { useLatest } from '#renderer/kit/use-latest.ts'
import { BrowserPreview } from './browser-preview.tsx'
import type { BrowserProps } from './desktop-browser.tsx'
import { createWindowOpener } from './viewer-window.ts'
import {
  createWebBrowserSession,
  type WebBrowserSession,
  type WebBrowserState,
} from './web-browser-session.ts'
import './browser.css'

/** Shows the focus to those who clicked, too. */
const visibly: FocusOptions & { focusVisible: boolean } = { focusVisible: true }

/** The bot's browser in a window of its own; here are the controls for it. */
export function WebBrowser({
  bot,
  handoffs,
  request,
  onRequestConsumed,
  onOpenChange,
  onFinish,
}: BrowserProps) {
  // The session is built once and would otherwise go on calling the onFinish of the first render.
  const answer = useLatest(onFinish)
  // The initializer runs once per mounted component, so the session stays with the bot of the
  // first render. Showing another bot needs a new mount, for example through a key.
  const [session] = useState(() =>
    createWebBrowserSession(bot.id, {
      api: account().api,
      control: browserControl(),
      windows: createWindowOpener(),
      onFinish: (...given) => answer.current(...given),
    }),
  )
  const state = useStore(session.store)
  // Busy counts as well, so the parent hears of the use from the click on, before any window shows
  // the browser.
  const isInUse = state.isOpened || state.isControlling || state.isBusy
  // mount returns its own undoing, which React runs on unmount: it closes the window and gives
  // control back.
  useEffect(() => session.mount(), [session])
  // The cleanup reports false on unmount, but also just before each new value, so onOpenChange has
  // to bear repeated calls.
  useEffect(() => {
    onOpenChange(isInUse)
    return () => onOpenChange(false)
  }, [isInUse, onOpenChange])
  // May run for each new array: the session returns early when the request it waits for is still
  // the same.
  useEffect(() => session.setHandoffs(handoffs), [session, handoffs])

  const takeControl = useRef<HTMLButtonElement>(null)
  // Only a click here may open a window, so whoever asked for the browser elsewhere is led to the button for it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is taken up once.
  useEffect(() => {
    // The effect depends on the nonce alone, so a new request for the same thing moves the focus
    // again, while other renders leave it where it is.
    if (!request) return
    takeControl.current?.focus(visibly)
    onRequestConsumed()
  }, [request?.nonce])
  return <WebBrowserControls bot={bot} state={state} session={session} takeControl={takeControl} />
}

/**
 * Asks for no more than the name, the state and three actions, so the controls can be drawn from
 * any state without a live session.
 */
type WebBrowserControlsProps = {
  bot: Pick<Bot, 'name'>
  state: WebBrowserState
  session: Pick<WebBrowserSession, 'open' | 'release' | 'finish'>
  takeControl?: Ref<HTMLButtonElement>
}

export function WebBrowserControls({ bot, state, session, takeControl }: WebBrowserControlsProps) {
  const { isOpened, isControlling, isBusy, isFinishing, isUnfinished, error, handoff } = state
  // Control can outlast the window when giving it back fails. Counting it here keeps Release
  // control on offer for another try.
  const isOut = isOpened || isControlling
  return (
    <section className="web-browser">
      <h2 className="group-heading">{t('Browser for {{name}}', { name: bot.name })}</h2>
      <BrowserPreview
        label={t("Open {{v0}}'s browser", { v0: bot.name })}
        disabled={isBusy}
        onOpen={() => void session.open(false)}
      />
      <div className="actions">
        <button
          ref={takeControl}
          type="button"
          className={handoff && !isOut ? 'button primary' : 'button'}
          disabled={isBusy}
          onClick={() => void session.open(true)}
        >
          <MousePointer2 aria-hidden />
          {t('Take control')}
        </button>
        {isOut && (
          <button type="button" className="button" disabled={isBusy} onClick={() => void session.release()}>
            <MousePointer2Off aria-hidden />
            {t('Release control')}
          </button>
        )}
      </div>
      {isBusy && (!isFinishing || handoff) && (
        <p className="notice-line" role="status">
          {t('Connecting…')}
        </p>
      )}
      {isOpened && (
        <p className="notice-line">{t('Browser opened in another tab. Return here when finished.')}</p>
      )}
      {!handoff && (isOpened || isUnfinished) && (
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
      {handoff && (
        <div className="handoff">
          <p>{handoff.content}</p>
          <div className="actions">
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
              className={isOut ? 'button primary' : 'button'}
              disabled={isBusy}
              onClick={() => void session.finish('done')}
            >
              {t("I'm done, continue")}
            </button>
          </div>
        </div>
      )}
      <ErrorLine>{error}</ErrorLine>
    </section>
  )
}
