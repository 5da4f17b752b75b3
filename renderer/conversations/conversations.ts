import { useStore } from 'zustand'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { withMeetingReference } from '#common/message-text/meeting-links.ts'
import { requestPath } from '#common/request-path.ts'
import { type App, app } from '#renderer/app/app.ts'
import { perAccount } from '#renderer/data/account.ts'
import { enqueueMessage, type MessageBody, messageOutbox } from '#renderer/data/outbox.ts'
import { isMobileBrowser } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { onAttachmentStored, uploadChatAttachment } from '#renderer/data/uploads.ts'
import { createAttachmentDrafts } from './attachments/attachment-drafts.ts'
import { saveLeftFiles } from './attachments/file-texts.ts'
import { createBotChanges } from './bot-changes.ts'
import { createVoiceRecorder, type VoiceRecorder } from './composer/voice-recorder.ts'
import { blur, focusComposer, isWriting, transcript } from './composer-handle.ts'
import { createConversationRefresh } from './conversation-refresh.ts'
import { followPlace } from './follow-place.ts'
import { followService } from './follow-service.ts'
import type { BegunAnswer } from './questions/question-answer.ts'
import { createSending } from './send.ts'
import { type ConversationsState, composerView, firstState } from './state.ts'
import { keepUnsentFiles } from './unsent-files.ts'
import { keepUnsentTexts } from './unsent-texts.ts'

/** What the conversations need besides the app. A test hands in its own. */
export type Services = {
  /** Resolves once the message is safe on the device. */
  enqueueMessage: (path: string, body: MessageBody) => Promise<unknown>
  /** The user's messages on their way. */
  outbox: Pick<typeof messageOutbox, 'getSnapshot' | 'showWhile' | 'discard'>
  uploadChatAttachment: typeof uploadChatAttachment
  focusComposer: () => void
  /** Makes the open transcript follow the message that is about to appear. */
  pinTranscript: () => void
  /** Takes the focus, and with it the phone's keyboard, from whatever is being typed in. */
  blur: () => void
}

/** What the parts of this feature share. */
export type Context = {
  app: App
  services: Services
  get: StoreApi<ConversationsState>['getState']
  set: StoreApi<ConversationsState>['setState']
  setDraft: (key: string, text: string) => void
  openMobileComposer: (isOpen: boolean) => void
}

/** The user's conversations with bots: what is written, on its way, and known of the open one. */
export function createConversations(app: App, services: Services) {
  const store = createStore<ConversationsState>(() => firstState)
  const { getState: get, setState: set } = store
  const context: Context = { app, services, get, set, setDraft, openMobileComposer }
  const attachments = createAttachmentDrafts({
    owner: app.account.id,
    upload: services.uploadChatAttachment,
  })
  app.account.signal.addEventListener('abort', onAttachmentStored(attachments.markStored))
  const refresh = createConversationRefresh(context)
  const sending = createSending(context, { attachments, refreshBot: refresh.refreshBot })
  const voices = new Map<string, VoiceRecorder>()
  /** To bots' questions, by message, until their user comes back to them. */
  const begunAnswers = new Map<string, BegunAnswer>()

  // What was said is only here until it has become text. On the desktop this would keep the window from closing.
  const askFirst = (event: Event) => Object.values(get().voiceBusy).includes(true) && event.preventDefault()
  if (!app.desktop) addEventListener('beforeunload', askFirst, { signal: app.account.signal })

  function setDraft(key: string, text: string) {
    set(({ drafts }) => ({ drafts: { ...drafts, [key]: text } }))
  }

  /** What the library's composer holds since a meeting's link was put in, and what it held before. */
  let linked = { draft: '', before: '' }

  /** The next meeting must not find the link there. Whoever has gone on writing beside it means this one. */
  function writtenDrafts() {
    const { drafts } = get()
    return drafts.library === linked.draft ? { ...drafts, library: linked.before } : drafts
  }

  function openMobileComposer(isOpen: boolean) {
    const view = composerView(app.get())
    set(({ mobileComposers }) => ({ mobileComposers: { ...mobileComposers, [view]: isOpen } }))
    if (!isOpen) set({ drafts: writtenDrafts() })
  }

  /** In a meeting the phone's composer opens with a link to it. */
  function linkOpenMeeting() {
    const before = get().drafts.library ?? ''
    linked = { draft: withMeetingReference(before, app.get().activeMeeting).trimStart(), before }
    setDraft('library', linked.draft)
  }

  /** After a control that is gone once it was pressed. On a phone the keyboard would come up unasked. */
  function goOnWriting() {
    if (!app.isPhone() && !isMobileBrowser) services.focusComposer()
  }

  /** Takes dictation in a bot's conversation. What couldn't be transcribed stays there, like what is written. */
  function voiceOf(bot: string) {
    const known = voices.get(bot)
    if (known) return known
    /** Where its user spoke. They may be elsewhere when the words come, or already when the recording ends. */
    let spokenAt = sending.desk()
    const recorder = createVoiceRecorder({
      onResult: (transcript, send) => void sending.takeDictation(bot, transcript, send, spokenAt),
      onBusy(isBusy) {
        if (isBusy) spokenAt = sending.desk()
        set(({ voiceBusy }) => ({ voiceBusy: { ...voiceBusy, [bot]: isBusy } }))
        if (!isBusy && app.get().selected === bot && !isWriting()) goOnWriting()
      },
    })
    recorder.subscribe((state) => {
      // Only its own composer says why, and offers another try.
      const isUnsent = state.phase === 'idle' && state.unheard?.send
      if (isUnsent && app.get().selected !== bot) app.showError(t('Transcription failed. Please try again.'))
    })
    const voice = {
      ...recorder,
      finish(send: boolean) {
        spokenAt = sending.desk()
        return recorder.finish(send)
      },
    }
    app.account.signal.addEventListener('abort', voice.cancel)
    voices.set(bot, voice)
    return voice
  }

  async function markRead(bot: string) {
    try {
      await app.account.api(requestPath('bots', bot, 'read'), 'POST')
    } catch (error) {
      app.fail(error)
    }
  }

  /** Opens a chat from the phone's list of bots. The one that was open already is marked read by hand. */
  function openMobileChat(id: string) {
    const wasOpen = app.get().selected === id
    app.go({ section: 'bots', selected: id }, 'push')
    if (wasOpen) void markRead(id).then(() => app.bots.change(id, { unread: 0 }))
  }

  /** Back to the bot's own conversation, at its newest message. */
  function closeExchange() {
    app.set({ messageTarget: null })
    services.pinTranscript()
    app.close({ exchangePeer: null })
  }

  return {
    app,
    store,
    get,
    set,
    ...services,
    ...refresh,
    attachments,
    sending,
    begunAnswers,
    ...createBotChanges(context),
    setDraft,
    writtenDrafts,
    goOnWriting,
    voiceOf,
    markRead,
    openMobileChat,
    closeExchange,
    openMobileComposer,
    linkOpenMeeting,
    isMobileComposerOpen: () => Boolean(get().mobileComposers[composerView(app.get())]),
  }
}

export type Conversations = ReturnType<typeof createConversations>

/** The conversations of whoever is signed in now. */
export const conversations = perAccount(
  (account) =>
    createConversations(app(), {
      async enqueueMessage(path, body) {
        account.signal.throwIfAborted()
        return enqueueMessage(path, body)
      },
      outbox: messageOutbox,
      uploadChatAttachment,
      focusComposer,
      pinTranscript: () => transcript.pin(),
      blur,
    }),
  (made) => {
    followPlace(made)
    followService(made)
    keepUnsentTexts(made)
    void keepUnsentFiles(made)
    saveLeftFiles(made.app)
  },
)

/** Renders again when the selected part of the conversations' state changes. */
export function useConversations<Part>(select: (state: ConversationsState) => Part): Part {
  return useStore(conversations().store, select)
}
