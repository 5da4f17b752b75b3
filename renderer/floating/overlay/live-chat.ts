import { createStore } from 'zustand/vanilla'
import type { LiveChatMessage, LiveQuestionRequest, OverlayState, RecorderBridge } from '#bridge/contract.ts'
import { MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { dataAddress } from '#renderer/data/data-address.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { copyPicture } from '#renderer/data/picture-copy.ts'
import { faceOf } from './overlay.ts'

const mostMessages = 4
const mostFiles = 100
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
  isLeaving: boolean
}

type Conversation = {
  /** The live meeting that it is about. */
  meeting: string | undefined
  isOpen: boolean
  isSending: boolean
  draft: string
  /** What went wrong last here. What the meeting itself reports stands in `live`. */
  failure: string
  files: LiveFile[]
  messages: ShownMessage[]
}

type LiveChatView = Conversation & { live: Live | undefined; isEnabled: boolean }

const beginning = (meeting?: string): Conversation => ({
  meeting,
  isOpen: false,
  isSending: false,
  draft: '',
  failure: '',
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
  /** Messages that the user has put away, or that newer ones pushed out. They fade, and are never shown again. */
  const departed = new Map<string, 'fading' | 'gone'>()
  /** The question that failed last. Perhaps only its answer got lost. */
  let failed: LiveQuestionRequest | undefined
  let hasOpenedForError = false
  let isUploading = false

  function focusWindow(isFocused: boolean) {
    bridge.chatFocus(isFocused).catch(() => {})
  }

  function startOver(meeting: string | undefined) {
    departed.clear()
    failed = undefined
    hasOpenedForError = false
    isUploading = false
    set(beginning(meeting))
    focusWindow(false)
  }

  const changeFile = (id: string, change: Partial<LiveFile>) =>
    set(({ files }) => ({ files: files.map((file) => (file.id === id ? { ...file, ...change } : file)) }))

  /** A small copy: reading a large picture would hold up the recording's controls. */
  async function addPreview({ id, file }: LiveFile) {
    if (!file.type.startsWith('image/')) return
    const small = await copyPicture(file, { longest: 128, type: 'image/webp' })
    if (small) changeFile(id, { preview: await dataAddress(small.copy) })
  }

  function depart(id: string) {
    departed.set(id, 'fading')
    setTimeout(() => {
      departed.set(id, 'gone')
      arrange()
    }, fade())
  }

  /** Shows the newest few, in their order. */
  function arrange() {
    const { live, messages: shown } = view()
    const all = live?.messages ?? live?.replies ?? []
    for (const { id } of all.slice(0, -mostMessages)) {
      if (departed.has(id)) continue
      if (shown.some((message) => message.id === id)) depart(id)
      else departed.set(id, 'gone')
    }
    const messages = all
      .filter(({ id }) => departed.get(id) !== 'gone')
      .map(({ id, role, content, attachments }) => ({
        id,
        role,
        content,
        files: attachments.map(({ name }) => name),
        isLeaving: departed.has(id),
      }))
    set({ messages })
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
      if (file.size > MAX_ATTACHMENT_BYTES) throw new Error('Maximum file size is 25 MB')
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

  /** The same text and files are the same question, however often it is sent. */
  function isStillAsked({ content, attachment_ids = [] }: LiveQuestionRequest) {
    const { draft, files } = view()
    return draft.trim() === content && files.map(({ id }) => id).join() === attachment_ids.join()
  }

  async function send() {
    const { meeting, draft, files } = view()
    if (!meeting || !canSend()) return
    const question =
      failed && isStillAsked(failed)
        ? failed
        : {
            meeting_id: meeting,
            content: draft.trim(),
            request_id: crypto.randomUUID(),
            attachment_ids: files.map(({ id }) => id),
          }
    failed = undefined
    // The main process shows it at once.
    set({ isSending: true, draft: '', failure: '' })
    try {
      await bridge.question(question)
      if (view().meeting !== meeting) return
      set({ files: [] })
    } catch (error) {
      if (view().meeting !== meeting) return
      failed = question
      set((now) => ({ draft: now.draft || draft, failure: chatErrorMessage(error) }))
    }
    set({ isSending: false })
  }

  /** Only the answer to the failed question may have been lost: then the meeting tells of the question. */
  function noticeArrival() {
    const { isSending, live } = view()
    const hasArrived = live?.messages?.some(({ id }) => id === `user:${failed?.request_id}`)
    if (!failed || isSending || !hasArrived) return
    // Its user may write another one by now.
    if (isStillAsked(failed)) set({ draft: '', files: [] })
    failed = undefined
    set({ failure: '' })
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
      // What the meeting reports takes the place of what went wrong before.
      const isNews = Boolean(live?.error) && live?.error !== previous.live?.error
      set({
        live,
        isEnabled,
        isOpen: previous.isOpen || opensForError === true,
        failure: isNews ? '' : previous.failure,
      })
      noticeArrival()
      arrange()
    },
    write: (draft: string) => set({ draft }),
    toggle(isOpen = !view().isOpen) {
      set({ isOpen })
      focusWindow(isOpen)
    },
    addFiles(added: Iterable<File>) {
      const chosen = [...added]
      const { isSending, files } = view()
      if (isSending || chosen.length === 0) return
      if (files.length + chosen.length > mostFiles) return set({ failure: 'You can attach up to 100 files.' })
      const queued = chosen.map((file): LiveFile => ({ id: crypto.randomUUID(), file, status: 'queued' }))
      set({ files: [...files, ...queued] })
      // Without one, the file's icon stays.
      for (const file of queued) addPreview(file).catch(() => {})
      void uploadNext()
    },
    removeFile: (id: string) => set(({ files }) => ({ files: files.filter((file) => file.id !== id) })),
    retryFile(id: string) {
      changeFile(id, { status: 'queued' })
      void uploadNext()
    },
    dismiss(id: string) {
      depart(id)
      arrange()
    },
    /** Goes on in the main window. */
    async openChat() {
      const { meeting } = view()
      focusWindow(false)
      try {
        await bridge.command('open-chat')
        if (view().meeting === meeting) set({ isOpen: false })
      } catch (error) {
        if (view().meeting === meeting) set({ failure: chatErrorMessage(error) })
      }
    },
  }
}

export type LiveChat = ReturnType<typeof createLiveChat>
