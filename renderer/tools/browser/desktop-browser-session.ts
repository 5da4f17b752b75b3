import { createStore } from 'zustand/vanilla'
import type { DesktopBridge } from '#bridge/contract.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { BrowserControl } from '#renderer/data/browser-control.ts'
import type { ComputerStatus, createCloudComputer } from '#renderer/data/cloud-computer.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import type { HandoffAnswer } from '../finish-browser-handoff.ts'
import type { BrowserNotices } from './browser-notices.ts'
import { createBrowserView } from './browser-view.ts'
import { createDone, nextHandoff } from './handoffs.ts'
import { createLoginWarning } from './login-warning.ts'
import { createTurns } from './turns.ts'

export type DesktopBrowserState = {
  /** The browser covers the window. */
  isExpanded: boolean
  /** Something that the user asked for runs, or waits for its turn. */
  isBusy: boolean
  /** A browser that has begun anew is being connected. */
  isAttaching: boolean
  isFinishing: boolean
  isControlling: boolean
  /** The connection broke, perhaps while the user was typing. */
  isLost: boolean
  /** The bot may not know yet that the user is done. */
  isUnfinished: boolean
  /** The latest picture of the remote screen. */
  snapshot: string | undefined
  /** The request for help that waits for an answer. */
  handoff: ChatMessage | undefined
}

type Surroundings = {
  api: Api
  bridge: Pick<
    DesktopBridge,
    | 'setBrowserExpanded'
    | 'closeBrowser'
    | 'onBrowserPreview'
    | 'onBrowserTakeover'
    | 'onBrowserCollapsed'
    | 'onBrowserClosed'
  >
  computer: Pick<
    ReturnType<typeof createCloudComputer>,
    'openBrowser' | 'closeBrowser' | 'onBrowserDismissed'
  >
  control: Pick<
    BrowserControl,
    'store' | 'isTaken' | 'isOwed' | 'take' | 'release' | 'releaseAnywhere' | 'settle'
  >
  notices: BrowserNotices
  /** Answers a request for help. */
  onFinish: (handoff: ChatMessage, answer: HandoffAnswer) => Promise<unknown>
}

/**
 * One bot's browser in the desktop app. The main process lays it over the window; this decides when, and whether the
 * user only watches or uses it.
 */
export function createDesktopBrowserSession(bot: string, surroundings: Surroundings) {
  const { api, bridge, computer, control, notices, onFinish } = surroundings
  const store = createStore<DesktopBrowserState>(() => ({
    isExpanded: false,
    isBusy: false,
    isAttaching: false,
    isFinishing: false,
    isControlling: false,
    isLost: false,
    isUnfinished: false,
    snapshot: undefined,
    handoff: undefined,
  }))
  const { getState: get, setState: set } = store
  const turns = createTurns()
  const view = createBrowserView(bot, bridge, computer)
  const tellDone = createDone(bot, api)
  let isMounted = false
  /** The user closed the view, or it closed by itself, since it was last asked for. */
  let isDismissed = false
  /** How often the user has left: whatever they asked for before that is off. */
  let departures = 0
  /** The user means to use the browser. Whenever they don't, control is given back. */
  let wantsControl = false
  const warnOfLogins = createLoginWarning((text) => notices.warn(text, get().isExpanded))
  /** The place that the main process has left for the request for help. */
  let hasHandoffPlace = false
  /** News of the browser came while something else ran. */
  let hasMissedNews = false
  /** How much of what the user asked for isn't done. */
  let asked = 0
  /** The status that is being read: nobody who clicks waits for it. */
  let reading = new AbortController()

  const isOver = () => !isMounted || isDismissed
  const report = (failure: unknown) => {
    if (isMounted) notices.fail(failure, get().isExpanded)
  }

  /** Does something once what runs has ended, and leaves nothing taken that isn't used. */
  function inTurn(work: () => unknown) {
    return turns.take(async () => {
      try {
        if (isMounted) await work()
      } catch (failure) {
        wantsControl = false
        // The user is still in front of it, even where the page has been taken off the window: it can be watched.
        if (!isOver() && get().isExpanded) await show(false).catch(() => {})
        report(failure)
      }
      if (!wantsControl && !control.isOwed(bot)) await control.release(bot).catch(report)
    })
  }

  /** Does what the user asked for, and shows them that it runs or waits. */
  async function operate(work: () => unknown, isFinishing = false) {
    reading.abort()
    asked += 1
    set(isFinishing ? { isBusy: true, isFinishing } : { isBusy: true })
    await inTurn(work)
    asked -= 1
    if (asked === 0) set({ isBusy: false, isFinishing: false })
    await placeHandoff()
  }

  async function detach() {
    leave()
    set({ snapshot: undefined })
    await view.close()
  }

  /** The window belongs to the app again. */
  function leave() {
    wantsControl = false
    notices.endControl()
    set({ isExpanded: false })
  }

  /** Without its view nothing would be left of the browser but an empty window. */
  const orDetach = (change: Promise<void>) =>
    change.catch(async (failure) => {
      await detach()
      throw failure
    })
  const shrink = () => orDetach(view.shrink())

  async function show(isInteractive: boolean) {
    hasHandoffPlace = Boolean(get().handoff)
    await orDetach(view.expand(isInteractive, hasHandoffPlace))
    if (isOver()) await shrink()
  }

  /** Asks for control. Where that moves the browser to another connection, the view follows it. */
  async function takeControl() {
    wantsControl = true
    const moved = await control.take(bot)
    if (!isOver() && moved && moved !== view.generation()) await view.attach(() => isMounted)
  }

  function enterControl() {
    set({ isControlling: true })
    notices.control(t('You’re now controlling the browser.'))
  }

  /** Brings the small picture up to date with the service. What fails waits for the next news. */
  async function refresh() {
    hasMissedNews = turns.isTaken()
    if (hasMissedNews || !isMounted) return
    reading = new AbortController()
    const signal = AbortSignal.any([reading.signal, AbortSignal.timeout(timeLimits.browser)])
    await turns
      .take(async () => {
        const path = requestPath('bots', bot, 'computer', 'status')
        const status = await api<ComputerStatus>(path, 'GET', undefined, { signal })
        if (!isMounted) return
        warnOfLogins(status.login_sync)
        const isUsable = status.status === 'ready' && status.expires_at && !isPast(status.expires_at)
        if (isUsable && status.generation === view.generation()) return
        const wasExpanded = get().isExpanded
        set({ isLost: wasExpanded })
        if (!isUsable) {
          if (!view.generation()) return
          await detach()
          await control.release(bot).catch(report)
        } else {
          leave()
          set({ isAttaching: true, snapshot: undefined })
          control.settle(bot, status.generation)
        }
        if (wasExpanded) report(new Error('Browser disconnected'))
        if (isUsable) await view.attach(() => isMounted)
      })
      .catch(() => {})
    set({ isAttaching: false })
  }

  function open(takeOver: boolean) {
    notices.endFailure()
    set({ isLost: false })
    const before = departures
    return operate(async () => {
      if (departures !== before) return
      isDismissed = false
      try {
        if (view.generation())
          await api(requestPath('bots', bot, 'computer', 'view'), 'POST', undefined, limit)
        else await view.attach(() => isMounted, { start: true })
        if (takeOver && !isOver()) await takeControl()
        if (isOver()) return
        // That may have taken long. The rest of a sentence would go to what covers it, even to the remote page.
        if (isWriting()) return leave()
        await show(takeOver)
        if (isOver()) return
        set({ isExpanded: true })
        if (takeOver) enterControl()
      } catch (failure) {
        // Who has left already needn't hear of it.
        const isWanted = !isOver()
        await detach()
        if (isWanted) throw failure
      }
    })
  }

  /** The user asked for the remote screen that they watch. If by a click into it, the main process makes up for that. */
  function takeOver(): void {
    if (isOver() || !get().isExpanded) return
    // Whatever runs ends first; a click that waited for it would come as a surprise.
    if (get().isBusy) return void show(false).catch(report)
    notices.endControl()
    void operate(async () => {
      if (isOver()) return
      try {
        await takeControl()
        if (!isOver()) await show(true)
        if (!isOver()) enterControl()
      } catch (failure) {
        // Who has left already needn't hear of it.
        if (!isOver()) throw failure
      }
    })
  }

  /** Back from the buttons, the keyboard belongs to the remote screen again. */
  const resume = () => (get().isBusy || isOver() ? undefined : show(true).catch(report))

  async function release() {
    notices.endControl()
    await operate(async () => {
      wantsControl = false
      if (!isOver()) await show(false)
    })
    if (!isOver() && !control.isTaken(bot)) notices.control(t('Browser control released.'))
  }

  function collapse() {
    isDismissed = true
    departures += 1
    leave()
    const shrunk = shrink()
    return inTurn(() => shrunk)
  }

  /** The app wants the window for something else. */
  function dismiss() {
    const { isExpanded, isBusy } = get()
    if (isExpanded || isBusy) void collapse()
  }

  const finish = (answer: HandoffAnswer) =>
    operate(async () => {
      const { handoff } = get()
      wantsControl = false
      notices.endControl()
      if (handoff) await onFinish(handoff, answer)
      else {
        set({ isUnfinished: true })
        // The bot may go on in a moment: nothing more of the user's may reach the page.
        await show(false)
        await control.releaseAnywhere(bot)
        await tellDone()
        await shrink()
      }
      set({ isUnfinished: false })
      leave()
    }, true)

  /** The main process lost the view. */
  function closed() {
    const { isExpanded, isBusy } = get()
    isDismissed = true
    view.forget()
    set({ isLost: true, snapshot: undefined })
    leave()
    if (isExpanded || isBusy) report(new Error('Browser disconnected'))
    // A browser that begins anew says so while the old one is still being given back.
    hasMissedNews = false
    void inTurn(() => {}).then(() => (hasMissedNews ? refresh() : undefined))
  }

  /** A request that comes, or is answered, while the page lies over the window moves that page. */
  async function placeHandoff() {
    const { handoff, isExpanded, isBusy } = get()
    if (!isExpanded || isBusy || isOver() || hasHandoffPlace === Boolean(handoff)) return
    await show(wantsControl).catch(report)
  }

  /** Takes over the bot's requests for help, answered ones too, whenever any changes. */
  function setHandoffs(handoffs: readonly ChatMessage[]) {
    const { handoff: known, isFinishing } = get()
    const { handoff, isAnswered } = nextHandoff(handoffs, known)
    if (handoff === known) return
    set({ handoff })
    // Answered on another device.
    if (isAnswered && wantsControl && !isFinishing) void release()
    else void placeHandoff()
  }

  function mount() {
    isMounted = true
    const endings = [
      bridge.onBrowserClosed(closed),
      computer.onBrowserDismissed(dismiss),
      bridge.onBrowserPreview((snapshot) => view.generation() && set({ snapshot })),
      bridge.onBrowserTakeover?.(takeOver),
      bridge.onBrowserCollapsed(() => void collapse()),
      control.store.subscribe(() => {
        if (!control.isTaken(bot)) set({ isControlling: false })
      }),
    ]
    void refresh()
    return () => {
      isMounted = false
      reading.abort()
      notices.endControl()
      for (const end of endings) end?.()
      computer.closeBrowser(bot).catch((failure) => notices.fail(failure, false))
    }
  }

  return { store, mount, refresh, open, takeOver, resume, release, collapse, finish, setHandoffs }
}

const limit = { timeoutMs: timeLimits.browser }
const isPast = (time: string) => Date.parse(time) <= Date.now()

/** In a text that has begun. An empty field, as after a message, keeps nobody from the browser. */
function isWriting() {
  const field = document.activeElement?.closest<HTMLInputElement>(':read-write')
  return Boolean(field?.value || field?.textContent)
}

export type DesktopBrowserSession = ReturnType<typeof createDesktopBrowserSession>
