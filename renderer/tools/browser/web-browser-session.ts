import { createStore } from 'zustand/vanilla'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import type { BrowserControl } from '#renderer/data/browser-control.ts'
import type { ComputerViewer } from '#renderer/data/cloud-computer.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { supportedAddress } from '#renderer/data/external-links.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import type { HandoffAnswer } from '../finish-browser-handoff.ts'
import { createDone, nextHandoff } from './handoffs.ts'
import { createTurns } from './turns.ts'
import type { createWindowOpener } from './viewer-window.ts'

export type WebBrowserState = {
  /** A window of its own shows the browser. */
  isOpened: boolean
  /** The user has control, or still has to give it back. */
  isControlling: boolean
  isBusy: boolean
  isFinishing: boolean
  /** The bot may not know yet that the user is done. */
  isUnfinished: boolean
  error: string
  /** The request for help that waits for an answer. */
  handoff: ChatMessage | undefined
}

type Surroundings = {
  api: Api
  control: Pick<BrowserControl, 'store' | 'isTaken' | 'take' | 'release'>
  windows: ReturnType<typeof createWindowOpener>
  /** Answers a request for help. */
  onFinish: (handoff: ChatMessage, answer: HandoffAnswer) => Promise<unknown>
}

/** How soon a window is missed that its user has closed. */
const lookInterval = 1_000

/** One bot's browser in a browser: a window of its own shows it, and what stays here decides what that may do. */
export function createWebBrowserSession(bot: string, { api, control, windows, onFinish }: Surroundings) {
  const store = createStore<WebBrowserState>(() => ({
    isOpened: false,
    isControlling: control.isTaken(bot),
    isBusy: false,
    isFinishing: false,
    isUnfinished: false,
    error: '',
    handoff: undefined,
  }))
  const { getState: get, setState: set } = store
  const turns = createTurns()
  const tellDone = createDone(bot, api)
  let viewer: Window | undefined
  let look: ReturnType<typeof setInterval> | undefined
  let isMounted = false
  /** A viewer is asked for; nobody waits for it whose window is closed. */
  let opening = new AbortController()

  function closeViewer() {
    opening.abort()
    clearInterval(look)
    viewer?.close()
    viewer = undefined
    set({ isOpened: false })
  }

  /** Does what the user asked for; what goes wrong stands in the pane until the next try. */
  async function operate(wordingWithoutMessage: string, work: () => Promise<unknown>, isFinishing = false) {
    set({ isBusy: true, isFinishing, error: '' })
    await turns.take(work).catch((failure: unknown) => {
      set({ error: (failure instanceof Error && failure.message) || wordingWithoutMessage })
    })
    if (!turns.isTaken()) set({ isBusy: false, isFinishing: false })
  }

  /** Call it within the user's click: only then may a window open. */
  function open(takeOver: boolean) {
    if (turns.isTaken()) return
    const opened = windows.open(`korvel-browser-${bot}`)
    if (!opened) return set({ error: t('Allow pop-ups to open your bot’s browser.') })
    // The name doesn't always lead back to the window that has it.
    if (viewer !== opened) closeViewer()
    viewer = opened
    clearInterval(look)
    look = setInterval(lookAfterViewer, lookInterval)
    opening = new AbortController()
    const isGone = () => !isMounted || viewer !== opened || opened.closed

    return operate(t('Could not open browser.'), async () => {
      try {
        const address = takeOver ? await askToControl(isGone) : await askToWatch()
        if (address === undefined || isGone()) return await control.release(bot)
        opened.location.replace(address)
        set({ isOpened: true })
      } catch (failure) {
        // Whoever has closed the window needn't hear of it.
        const isWanted = !isGone()
        closeViewer()
        await control.release(bot).catch(() => {})
        if (isWanted) throw failure
      }
    })
  }

  async function askToWatch() {
    await control.release(bot)
    return askForViewer(`${requestPath('bots', bot, 'computer', 'connect')}?observe=true&viewer=url`)
  }

  async function askToControl(isGone: () => boolean) {
    await control.take(bot)
    if (isGone()) return undefined
    return askForViewer(`/computer/viewer?bot_id=${encodeURIComponent(bot)}&observe=false&activate=true`)
  }

  async function askForViewer(path: string) {
    const signal = AbortSignal.any([opening.signal, AbortSignal.timeout(timeLimits.browserStart)])
    const { url } = await api<ComputerViewer>(path, 'POST', undefined, { signal })
    // The empty window belongs to this page: a script in its address would run with the user's session.
    const address = supportedAddress(url)
    if (!address) throw new Error(t('Unsupported URL'))
    return address
  }

  const release = () =>
    operate(t('Could not release control.'), async () => {
      await control.release(bot)
      closeViewer()
    })

  const finish = (answer: HandoffAnswer) =>
    operate(
      t('Could not finish browser step.'),
      async () => {
        const { handoff } = get()
        await control.release(bot)
        if (handoff) await onFinish(handoff, answer)
        else {
          set({ isUnfinished: true })
          await tellDone()
          set({ isUnfinished: false })
        }
        closeViewer()
      },
      true,
    )

  /** Nobody uses the browser any more once its window is closed. */
  function lookAfterViewer() {
    if (!viewer?.closed) return
    closeViewer()
    control.release(bot).catch(() => {
      if (isMounted) set({ error: t('Could not release control. Use Release control to retry.') })
    })
  }

  /** Takes over the bot's requests for help, answered ones too, whenever any changes. */
  function setHandoffs(handoffs: readonly ChatMessage[]) {
    const { handoff: known, isFinishing, isOpened, isControlling, isBusy } = get()
    const { handoff, isAnswered } = nextHandoff(handoffs, known)
    if (handoff === known) return
    set({ handoff })
    // Answered in the conversation or on another device.
    if (!isAnswered || isFinishing) return
    if (isBusy) closeViewer()
    if (isOpened || isControlling) void release()
  }

  function mount() {
    isMounted = true
    windows.begin()
    const stopWatching = control.store.subscribe(() => {
      const isControlling = control.isTaken(bot)
      if (isControlling === get().isControlling) return
      // What couldn't be given back is by now.
      set(isControlling ? { isControlling } : { isControlling, error: '' })
    })
    addEventListener('pagehide', closeViewer)
    return () => {
      isMounted = false
      stopWatching()
      removeEventListener('pagehide', closeViewer)
      closeViewer()
      windows.end()
      control.release(bot).catch(() => {})
    }
  }

  return { store, mount, open, release, finish, setHandoffs }
}

export type WebBrowserSession = ReturnType<typeof createWebBrowserSession>
