import { createStore } from 'zustand/vanilla'
import type { LiveChatMessage, LiveQuestionRequest, OverlayState, RecorderBridge } from '#bridge/contract.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { faceOf } from './overlay.ts'

const mostMessages = 4
const mostFiles = 100
const largestFile = 25 * 1024 * 1024
/** In milliseconds: a message that leaves fades first. */
const fadeTime = 400

type Live = NonNullable<OverlayState['live']>

export type LiveFile = {
  id: string
  file: File
  status: 'queued' | 'uploading' | 'ready' | 'error'
  /** Of a picture. */
  preview?: string
  error?: string
}

export type ShownMessage = Pick<LiveChatMessage, 'id' | 'role' | 'content'> & {
  files: string[]
  isLeaving?: boolean
}

type Conversation = {
  /** The live meeting that it is about. */
  meeting: string | undefined
  isOpen: boolean
  isSending: boolean
  draft: string
  error: string
  files: LiveFile[]
  messages: ShownMessage[]
}

type LiveChatView = Conversation & { live: Live | undefined; isEnabled: boolean }

const beginning = (meeting?: string): Conversation => ({
  meeting,
  isOpen: false,
  isSending: false,
  draft: '',
  error: '',
  files: [],
  messages: [],
})

type Options = {
  bridge: Pick<RecorderBridge, 'question' | 'upload' | 'chatFocus' | 'command'>
  /** Zero for users who want no motion. */
  fade?: () => number
}

/** Questions about the meeting that is being recorded. Every meeting has a conversation of its own. */
export function createLiveChat({ bridge, fade = () => fadeTime }: Options) {
  const store = createStore<LiveChatView>(() => ({ ...beginning(), live: undefined, isEnabled: false }))
  const { getState: view, setState: set } = store
  /** Never shown again: the user put them away, or newer ones took their place. */
  let dismissed = new Set<string>()
  /** The question that the service hasn't confirmed; the same text and files are the same question. */
  let pending: LiveQuestionRequest | undefined
  /** The message id of the question that failed last. Perhaps only its answer got lost. */
  let failed: string | undefined
  /** The question as its user sees it until the main process tells of it. */
  let sent: ShownMessage | undefined
  let hasOpenedForError = false
  let isUploading = false

  function focusWindow(isFocused: boolean) {
    bridge.chatFocus(isFocused).catch(() => {})
  }

  /** They are with the service, or nobody wants them any more. */
  function forgetFiles() {
    for (const { preview } of view().files) if (preview) URL.revokeObjectURL(preview)
    pending = undefined
    set({ files: [] })
  }

  function startOver(meeting: string | undefined) {
    forgetFiles()
    dismissed = new Set()
    sent = undefined
    failed = undefined
    hasOpenedForError = false
    isUploading = false
    set(beginning(meeting))
    focusWindow(false)
  }

  const changeFile = (id: string, change: Partial<LiveFile>) =>
    set(({ files }) => ({ files: files.map((file) => (file.id === id ? { ...file, ...change } : file)) }))

  function leave(id: string) {
    dismissed.add(id)
    const { meeting } = view()
    const drop = () => {
      if (view().meeting === meeting)
        set(({ messages }) => ({ messages: messages.filter((message) => message.id !== id) }))
    }
    if (fade() === 0) return drop()
    set(({ messages }) => ({
      messages: messages.map((message) => (message.id === id ? { ...message, isLeaving: true } : message)),
    }))
    setTimeout(drop, fade())
  }

  /** Shows the newest few, in their order. */
  function arrange(live: Live | undefined) {
    const known: ShownMessage[] = (live?.messages ?? live?.replies ?? []).map(
      ({ id, role, content, attachments }) => ({
        id,
        role,
        content,
        files: attachments.map(({ name }) => name),
      }),
    )
    if (known.some(({ id }) => id === sent?.id)) sent = undefined
    const all = sent ? [...known, sent] : known
    const shown = new Set(view().messages.map(({ id }) => id))
    const outdated = all.slice(0, -mostMessages).filter(({ id }) => !dismissed.has(id))
    for (const { id } of outdated) if (!shown.has(id)) dismissed.add(id)
    const leaving = new Map(
      view().messages.flatMap((message) => (message.isLeaving ? [[message.id, message]] : [])),
    )
    set({
      messages: all.flatMap((message) => {
        const fading = leaving.get(message.id)
        return fading ? [fading] : dismissed.has(message.id) ? [] : [message]
      }),
    })
    for (const { id } of outdated) if (shown.has(id)) leave(id)
  }

  async function uploadNext() {
    const { meeting, files } = view()
    const next = files.find(({ status }) => status === 'queued')
    if (isUploading || !next || !meeting) return
    isUploading = true
    const { id, file } = next
    changeFile(id, { status: 'uploading', error: undefined })
    let result: Partial<LiveFile> = { status: 'ready' }
    try {
      if (file.size > largestFile) throw new Error('Maximum file size is 25 MB')
      const bytes = new Uint8Array(await file.arrayBuffer())
      const mimeType = file.type || 'application/octet-stream'
      await bridge.upload({ meeting_id: meeting, id, name: file.name, mimeType, bytes })
    } catch (error) {
      result = { status: 'error', error: chatErrorMessage(error) }
    }
    if (view().meeting !== meeting) return
    changeFile(id, result)
    isUploading = false
    void uploadNext()
  }

  const isAnswering = () => ['live', 'complete'].includes(view().live?.status ?? '')
  const canSend = () => {
    const { isSending, files, draft } = view()
    const isReady = files.every(({ status }) => status === 'ready')
    return !isSending && isReady && (draft.trim() !== '' || files.length > 0) && isAnswering()
  }

  async function send() {
    const { meeting, draft, files } = view()
    if (!meeting || !canSend()) return
    pending ??= {
      meeting_id: meeting,
      content: draft.trim(),
      request_id: crypto.randomUUID(),
      attachment_ids: files.map(({ id }) => id),
    }
    const question = pending
    failed = undefined
    sent = {
      id: `user:${question.request_id}`,
      role: 'user',
      content: question.content || 'Attached files',
      files: files.map(({ file }) => file.name),
    }
    set({ isSending: true, draft: '', error: view().live?.error ?? '' })
    arrange(view().live)
    try {
      await bridge.question(question)
      if (view().meeting !== meeting) return
      forgetFiles()
    } catch (error) {
      if (view().meeting !== meeting) return
      sent = undefined
      failed = `user:${question.request_id}`
      set((now) => ({ draft: now.draft || draft, error: chatErrorMessage(error) }))
    }
    set({ isSending: false })
    arrange(view().live)
  }

  return {
    store,
    isAnswering,
    canSend,
    send,
    /** Takes the live meeting of the newest state. */
    show(state: OverlayState) {
      const { live } = state
      if (live?.id !== view().meeting) startOver(live?.id)
      const previous = view()
      const isEnabled = live?.enabled === true && faceOf(state) === 'bar'
      const isBroken = live && ['retrying', 'unavailable', 'failed'].includes(live.status)
      const opensForError = isEnabled && isBroken && live.error !== '' && !hasOpenedForError
      if (opensForError) hasOpenedForError = true
      const last = previous.live?.id === live?.id ? (previous.live?.error ?? '') : ''
      const error = live?.error ?? ''
      // Told before, it doesn't take the place of what has gone wrong since.
      const isNews = error !== last && (error !== '' || previous.error === last)
      set({
        live,
        isEnabled,
        isOpen: previous.isOpen || opensForError === true,
        error: isNews ? error : previous.error,
      })
      // Only the answer was lost: the question itself has arrived.
      if (!previous.isSending && live?.messages?.some(({ id }) => id === failed)) {
        failed = undefined
        // Unless its user writes another one by now.
        if (pending) {
          forgetFiles()
          set({ draft: '' })
        }
        set({ error: live.error })
      }
      arrange(live)
    },
    write(draft: string) {
      if (draft.trim() !== pending?.content) pending = undefined
      set({ draft })
    },
    toggle(isOpen = !view().isOpen) {
      set({ isOpen })
      focusWindow(isOpen)
    },
    addFiles(added: Iterable<File>) {
      const chosen = [...added]
      const { isSending, files } = view()
      if (isSending || chosen.length === 0) return
      if (files.length + chosen.length > mostFiles) return set({ error: 'You can attach up to 100 files.' })
      pending = undefined
      const queued = chosen.map(
        (file): LiveFile => ({
          id: crypto.randomUUID(),
          file,
          status: 'queued',
          preview: file.type.startsWith('image/') ? URL.createObjectURL(file) : undefined,
        }),
      )
      set({ files: [...files, ...queued] })
      void uploadNext()
    },
    removeFile(id: string) {
      const removed = view().files.find((file) => file.id === id)
      if (removed?.preview) URL.revokeObjectURL(removed.preview)
      pending = undefined
      set(({ files }) => ({ files: files.filter((file) => file.id !== id) }))
    },
    retryFile(id: string) {
      changeFile(id, { status: 'queued' })
      void uploadNext()
    },
    dismiss: leave,
    /** Goes on in the main window. */
    async openChat() {
      const { meeting } = view()
      focusWindow(false)
      try {
        await bridge.command('open-chat')
        if (view().meeting === meeting) set({ isOpen: false })
      } catch (error) {
        if (view().meeting === meeting) set({ error: chatErrorMessage(error) })
      }
    },
  }
}

export type LiveChat = ReturnType<typeof createLiveChat>
