import { createStore } from 'zustand/vanilla'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { nextHandoff } from '../browser/handoffs.ts'
import type { BrowserSession } from './browser-session.ts'
import { createReconnectSchedule } from './reconnect-schedule.ts'
import { createRemoteKeyboard, type KeyboardCommand } from './remote-keyboard.ts'

type BrowserCommand = KeyboardCommand | { type: 'interactive'; value: boolean }

type BrowserViewerMessage = {
  browserViewer: true
  type: 'ready' | 'loading' | 'error' | 'pasteError' | 'pasted'
  message?: string
}

export type BrowserScreenState = {
  /** The document on screen shows the browser and takes commands. */
  isReady: boolean
  viewError: string
  hasPasted: boolean
  /** The user wants to leave, but control has to be given back first, or could not be. */
  leaving: '' | 'waiting' | 'failed'
}

const longestPaste = 100_000
const pastedTime = 1_800
/** A notice covers part of the page. */
const noticeTime = 8_000

const isViewerMessage = (data: unknown): data is BrowserViewerMessage =>
  typeof data === 'object' && data !== null && 'browserViewer' in data && data.browserViewer === true

/** What the phone's screen does with the document that shows the browser: it speaks by messages, and so do we. */
export function createBrowserScreen(
  session: BrowserSession,
  readClipboard = () => navigator.clipboard.readText(),
) {
  const store = createStore<BrowserScreenState>(() => ({
    isReady: false,
    viewError: '',
    hasPasted: false,
    leaving: '',
  }))
  const { getState: get, setState: set } = store
  let frame: Window | null = null
  let isVisible = true
  /** The request for help that waits for an answer. */
  let handoff: ChatMessage | undefined
  let pastedTimer: ReturnType<typeof setTimeout> | undefined
  let noticeTimer: ReturnType<typeof setTimeout> | undefined

  const send = (command: BrowserCommand) => frame?.postMessage({ browserCommand: command }, '*')
  const hasControl = () => {
    const { isControlling, hasFinished } = session.store.getState()
    return isControlling && !hasFinished
  }
  const keyboard = createRemoteKeyboard(() => hasControl() && get().isReady, send)

  const schedule = createReconnectSchedule(async () => {
    set({ isReady: false, viewError: '' })
    keyboard.forget()
    await session.release().catch(() => {})
    await session.connect()
  })

  /** The document learns what it may do whenever that or the document itself has changed. */
  function tellViewer() {
    send({ type: 'interactive', value: hasControl() })
    keyboard.flush()
  }

  function followConnection() {
    const { isBusy, error } = session.store.getState()
    const { isReady, viewError } = get()
    const hasFailed = Boolean(viewError) || (!isReady && Boolean(error))
    schedule.follow({ isActive: isVisible, isReady, hasFailed, isBusy })
  }

  function setReady(isReady: boolean, viewError = '') {
    set({ isReady, viewError })
    tellViewer()
  }

  const giveBack = () => {
    send({ type: 'interactive', value: false })
    return session.release()
  }

  function receive({ source, data }: Pick<MessageEvent, 'source' | 'data'>) {
    if (!frame || source !== frame || !isViewerMessage(data)) return
    const message = data.message ?? ''
    if (data.type === 'ready') setReady(true)
    else if (data.type === 'loading') setReady(false)
    else if (data.type === 'pasteError') session.fail(new Error(message))
    else if (data.type === 'error') {
      setReady(false, message || 'Disconnected')
      giveBack().catch(session.fail)
    } else {
      set({ hasPasted: true })
      clearTimeout(pastedTimer)
      pastedTimer = setTimeout(() => set({ hasPasted: false }), pastedTime)
    }
  }

  /** For keys that change nothing in the text field. Says whether the remote browser gets the key. */
  const press = (key: string) => hasControl() && keyboard.press(key)

  async function paste() {
    try {
      const text = await readClipboard()
      if (text.length > longestPaste) session.fail(new Error('Copy a smaller amount of text to paste.'))
      else if (text && hasControl()) keyboard.paste(text)
    } catch {
      session.fail(
        new Error('Could not read your clipboard. Allow clipboard access, or use Paste on your keyboard.'),
      )
    }
  }

  async function take() {
    const hasTaken = await session.take()
    // It was meant for a browser that nobody controls.
    if (!hasTaken) keyboard.forget()
    else set({ leaving: '' })
    return hasTaken
  }

  function finish() {
    send({ type: 'interactive', value: false })
    return session.done()
  }

  /** Says whether the screen may close. Control that can't be given back now is owed; a second press won't wait. */
  async function leave() {
    if (get().leaving) return true
    set({ leaving: 'waiting' })
    try {
      await giveBack()
      return true
    } catch (error) {
      session.fail(error)
      set({ leaving: 'failed' })
      return false
    }
  }

  function setVisible(next: boolean) {
    isVisible = next
    if (!next) giveBack().catch(session.fail)
    followConnection()
  }

  function followNotice(error: string) {
    clearTimeout(noticeTimer)
    // While there is nothing to cover, it stays until the next connection.
    if (error) noticeTimer = setTimeout(() => get().isReady && session.forgive(), noticeTime)
  }

  /** Takes over the bot's requests for help, answered ones too, whenever any changes. */
  function setHandoffs(handoffs: readonly ChatMessage[]) {
    const next = nextHandoff(handoffs, handoff)
    handoff = next.handoff
    // Answered elsewhere.
    if (next.isAnswered && hasControl()) giveBack().catch(session.fail)
  }

  function mount() {
    const stops = [
      session.store.subscribe((now, before) => {
        if (now.revision !== before.revision) {
          // The former document must not speak for the new one.
          frame = null
          set({ isReady: false, viewError: '' })
        }
        if (now.error !== before.error) followNotice(now.error)
        if (before.isControlling && !now.isControlling) keyboard.forget()
        if (now.isControlling !== before.isControlling || now.hasFinished !== before.hasFinished) tellViewer()
        followConnection()
      }),
      store.subscribe(followConnection),
      session.mount(),
    ]
    return () => {
      for (const stop of stops) stop()
      schedule.end()
      clearTimeout(pastedTimer)
      clearTimeout(noticeTimer)
    }
  }

  return {
    store,
    mount,
    receive,
    type: keyboard.type,
    press,
    paste,
    take,
    finish,
    leave,
    setVisible,
    connectSoon: schedule.beginAnew,
    setHandoffs,
    setFrame: (window: Window | null) => {
      frame = window
    },
  }
}

export type BrowserScreen = ReturnType<typeof createBrowserScreen>
