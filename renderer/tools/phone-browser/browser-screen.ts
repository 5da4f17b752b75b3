import { createStore } from 'zustand/vanilla'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { isPending } from '#renderer/tools/browser/desktop-browser-session.ts'
import type { BrowserSession } from './browser-session.ts'
import { createReconnectSchedule } from './reconnect-schedule.ts'
import { textEdit } from './text-edit.ts'

type BrowserCommand =
  | { type: 'interactive'; value: boolean }
  | { type: 'text'; text: string }
  | { type: 'key'; key: number }
  | { type: 'paste'; text: string }

type BrowserViewerMessage = {
  browserViewer: true
  type: 'ready' | 'loading' | 'error' | 'pasteError' | 'pasted'
  message?: string
}

type ScreenState = {
  /** The document on screen shows the browser and takes commands. */
  isReady: boolean
  viewError: string
  hasPasted: boolean
  /** The user wants to leave and is told why control could not be given back; the next press leaves. */
  isLeaving: boolean
}

const backspace = 65288
const tab = 65289
const longestPaste = 100_000
const pastedTime = 1_800

const isViewerMessage = (data: unknown): data is BrowserViewerMessage =>
  typeof data === 'object' && data !== null && 'browserViewer' in data && data.browserViewer === true

/** What the phone's screen does with the document that shows the browser: it speaks by messages, and so do we. */
export function createBrowserScreen(
  session: BrowserSession,
  readClipboard = () => navigator.clipboard.readText(),
) {
  const store = createStore<ScreenState>(() => ({
    isReady: false,
    viewError: '',
    hasPasted: false,
    isLeaving: false,
  }))
  const { getState: get, setState: set } = store
  let frame: Window | null = null
  let isVisible = true
  /** The request for help that waits for an answer. */
  let handoff: ChatMessage | undefined
  let pastedTimer: ReturnType<typeof setTimeout> | undefined

  /** What the phone's text field holds. It is never emptied, so that the keyboard's own corrections work. */
  let typed = ''
  /** What it held when typing began to wait; only what comes after it is still to be sent. */
  let sent = ''

  const send = (command: BrowserCommand) => frame?.postMessage({ browserCommand: command }, '*')
  const hasControl = () => {
    const { isControlling, hasFinished } = session.store.getState()
    return isControlling && !hasFinished
  }
  const isOpen = () => hasControl() && get().isReady
  const forgetTyping = () => {
    sent = typed
  }

  const schedule = createReconnectSchedule(async () => {
    set({ isReady: false, viewError: '' })
    forgetTyping()
    await session.release().catch(() => {})
    await session.connect()
  })

  /** The document learns what it may do whenever that or the document itself has changed. */
  function tellViewer() {
    send({ type: 'interactive', value: hasControl() })
    if (!isOpen()) return
    const { text } = textEdit(sent, typed)
    if (text) send({ type: 'text', text })
    forgetTyping()
  }

  function followConnection() {
    const { isBusy, error } = session.store.getState()
    const { isReady, viewError } = get()
    const hasFailed = Boolean(viewError) || (!isReady && Boolean(error))
    schedule.follow({ isActive: isVisible, isReady, hasFailed, isBusy })
  }

  function setReady(isReady: boolean, viewError = '') {
    const wasOpen = isOpen()
    set({ isReady, viewError })
    if (wasOpen && !isReady) forgetTyping()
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

  /** The text field has changed, by the keyboard or by one of its corrections. */
  function type(text: string) {
    const { backspaces, text: added } = textEdit(typed, text)
    typed = text
    if (!isOpen()) return
    for (let count = 0; count < backspaces; count += 1) send({ type: 'key', key: backspace })
    if (added) send({ type: 'text', text: added })
    forgetTyping()
  }

  /** For keys that change nothing in the field. Says whether the remote browser gets the key. */
  function press(key: string) {
    if (!hasControl()) return false
    if (key === 'Tab') send({ type: 'key', key: tab })
    else if (key === 'Backspace' && !typed) send({ type: 'key', key: backspace })
    else return false
    return true
  }

  async function paste() {
    try {
      const text = await readClipboard()
      if (text.length > longestPaste) session.fail(new Error('Copy a smaller amount of text to paste.'))
      else if (text && hasControl()) send({ type: 'paste', text })
    } catch {
      session.fail(
        new Error('Could not read your clipboard. Allow clipboard access, or use Paste on your keyboard.'),
      )
    }
  }

  async function take() {
    const hasTaken = await session.take()
    // It was meant for a browser that nobody controls.
    if (!hasTaken) forgetTyping()
    return hasTaken
  }

  function finish() {
    send({ type: 'interactive', value: false })
    return session.done()
  }

  /** Says whether the screen may close. Control that can't be given back now is owed; a second press won't wait. */
  async function leave() {
    if (get().isLeaving) return true
    set({ isLeaving: true })
    try {
      await giveBack()
      return true
    } catch (error) {
      session.fail(error)
      return false
    }
  }

  function setVisible(next: boolean) {
    isVisible = next
    if (!next) giveBack().catch(session.fail)
    followConnection()
  }

  /** Takes over the bot's requests for help, answered ones too, whenever any changes. */
  function setHandoffs(handoffs: readonly ChatMessage[]) {
    const known = handoff
    handoff = handoffs.find(isPending)
    const isAnswered = handoffs.some((message) => message.id === known?.id && !isPending(message))
    // Answered elsewhere: the bot goes on and needs its browser.
    if (isAnswered && hasControl()) giveBack().catch(session.fail)
  }

  function mount() {
    const stops = [
      session.store.subscribe((now, before) => {
        if (now.revision !== before.revision) {
          // The former document must not speak for the new one.
          frame = null
          set({ isReady: false, viewError: '' })
        }
        if (before.isControlling && !now.isControlling) forgetTyping()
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
    }
  }

  return {
    store,
    mount,
    receive,
    type,
    press,
    paste,
    take,
    finish,
    leave,
    setVisible,
    setHandoffs,
    setFrame: (window: Window | null) => {
      frame = window
    },
  }
}
