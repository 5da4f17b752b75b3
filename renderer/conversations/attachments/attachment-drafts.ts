import { createStore } from 'zustand/vanilla'
import { attachmentManifest } from '#common/attachment-address.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { requestPath } from '#common/request-path.ts'
import { messageSendErrorMessage } from '#renderer/data/error-message.ts'
import { retainedByOutbox } from '#renderer/data/outbox/message-outbox.ts'
import type { MessageBody } from '#renderer/data/outbox.ts'
import { t } from '#renderer/data/texts.ts'
import type { uploadChatAttachment } from '#renderer/data/uploads.ts'
import { MAX_ATTACHMENT_BYTES, megabytes } from './attachment.ts'

/** A file of an unsent message. It uploads while its message is being written. */
export type AttachmentDraft = Attachment & {
  /** The upload queue knows the file by it. */
  id: string
  file: File
  /** Its bytes as they were when it was attached: what the disk holds may change or go at any time. */
  blob?: Blob
  status: 'uploading' | 'ready' | 'error'
  error?: string
  /** The upload in progress; never rejects. */
  task?: Promise<void>
}

/** A message with files on its way into the outbox. */
export type OutgoingAttachmentMessage = {
  /** The same over all retries. */
  id: string
  bot: string
  text: string
  mode: string
  reply?: string | null
  files: readonly AttachmentDraft[]
  status: 'sending' | 'error'
  error?: string
}

export type AttachmentState = {
  /** By draft: a conversation's is its bot's id. */
  drafts: Readonly<Record<string, readonly AttachmentDraft[]>>
  /** Oldest first. */
  outgoing: readonly OutgoingAttachmentMessage[]
}

/** A bot that gets copies can open none of another bot's uploads. */
type Recipient = { bot: string; reply?: string | null; getsCopies?: boolean }

type Options = {
  owner: string | null
  upload: typeof uploadChatAttachment
  enqueue: (path: string, body: MessageBody) => Promise<unknown>
  /** The outbox has the message. */
  onSent: (bot: string, id: string) => void
  showError: (text: string) => void
}

/** The files that one user has attached and not sent yet, and the messages that take them along. */
export function createAttachmentDrafts({ owner, upload, enqueue, onSent, showError }: Options) {
  const store = createStore<AttachmentState>(() => ({ drafts: {}, outgoing: [] }))
  const delivering = new Set<string>()

  const filesOf = (draftKey: string) => store.getState().drafts[draftKey] ?? []

  function setFiles(draftKey: string, files: readonly AttachmentDraft[]) {
    store.setState(({ drafts }) => ({ drafts: { ...drafts, [draftKey]: files } }))
  }

  function changeMessage(id: string, change: Partial<OutgoingAttachmentMessage>) {
    store.setState(({ outgoing }) => ({
      outgoing: outgoing.map((message) => (message.id === id ? { ...message, ...change } : message)),
    }))
  }

  function dropMessage(id: string) {
    store.setState(({ outgoing }) => ({ outgoing: outgoing.filter((message) => message.id !== id) }))
  }

  /** A file may have gone from its draft into a message meanwhile. */
  function changeFile(id: string, change: Partial<AttachmentDraft>) {
    const changed = (files: readonly AttachmentDraft[]) =>
      files.some((file) => file.id === id)
        ? files.map((file) => (file.id === id ? { ...file, ...change } : file))
        : files
    store.setState(({ drafts, outgoing }) => ({
      drafts: Object.fromEntries(Object.entries(drafts).map(([key, files]) => [key, changed(files)])),
      outgoing: outgoing.map((message) => ({ ...message, files: changed(message.files) })),
    }))
  }

  function createDraft(file: File): AttachmentDraft {
    const id = crypto.randomUUID()
    const { name, type, size } = file
    const path = `${owner}/${id}-${name.replace(/[/\\]/g, '_')}`
    return { id, file, name, mimeType: type, size, path, status: 'uploading' }
  }

  function startUpload(item: AttachmentDraft, bot: string) {
    if (item.status === 'ready' || item.task || !owner) return
    const work = async () => {
      if (item.size > MAX_ATTACHMENT_BYTES) throw tooLarge(item)
      const blob = item.blob ?? new Blob([await item.file.arrayBuffer()], { type: item.file.type })
      changeFile(item.id, { blob })
      return upload(bot, { ...item, blob }, owner)
    }
    const settle = (change: Partial<AttachmentDraft>) => changeFile(item.id, { ...change, task: undefined })
    const task = work().then(
      (stored) => settle({ ...stored, status: 'ready' }),
      (error: unknown) => settle({ status: 'error', error: messageOf(error) }),
    )
    changeFile(item.id, { status: 'uploading', error: undefined, task })
  }

  /**
   * Sends the draft's files with a text to each recipient; gives the messages' ids. False, and nothing changes, while an
   * earlier message with files to one of them is on its way or has failed.
   */
  function submitTo(recipients: readonly Recipient[], text: string, draftKey: string, mode = 'interrupt') {
    const isBusy = ({ bot }: Recipient) =>
      delivering.has(bot) || store.getState().outgoing.some((message) => message.bot === bot)
    const files = filesOf(draftKey)
    if (!files.length || recipients.some(isBusy)) return false
    const messages = recipients.map(({ bot, reply, getsCopies }) => ({
      id: crypto.randomUUID(),
      bot,
      text,
      mode,
      reply,
      files: getsCopies ? files.map(({ file, blob }) => ({ ...createDraft(file), blob })) : files,
      status: 'sending' as const,
    }))
    store.setState(({ outgoing }) => ({ outgoing: [...outgoing, ...messages] }))
    setFiles(draftKey, [])
    for (const { id } of messages) void deliver(id)
    return messages.map(({ id }) => id)
  }

  async function deliver(id: string) {
    const message = store.getState().outgoing.find((each) => each.id === id)
    if (!message || delivering.has(message.bot)) return
    const { bot, text, mode, reply, files } = message
    delivering.add(bot)
    changeMessage(id, { status: 'sending', error: undefined })
    try {
      const largest = files.find(({ size }) => size > MAX_ATTACHMENT_BYTES)
      if (largest) {
        const error = tooLarge(largest)
        // So that the message can be taken back for editing.
        changeFile(largest.id, { status: 'error', error: error.message })
        throw error
      }
      await enqueue(requestPath('bots', bot, 'messages'), {
        content: text || t('Attached files'),
        request_id: id,
        mode,
        reply_to: reply,
        attachments: files.map((file) => ({ ...attachmentManifest(file), blob: file.blob ?? file.file })),
      })
      dropMessage(id)
      onSent(bot, id)
    } catch (error) {
      if (retainedByOutbox(error)) {
        dropMessage(id)
      } else {
        changeMessage(id, { status: 'error', error: messageOf(error) })
        showError(t(messageSendErrorMessage(error)))
      }
    } finally {
      delivering.delete(bot)
    }
  }

  return {
    getSnapshot: store.getState,
    subscribe: store.subscribe,

    /** Attaches files to a draft and uploads them for the bot. */
    add(bot: string, files: readonly File[], draftKey = bot) {
      if (!owner) return
      const added = files.map(createDraft)
      setFiles(draftKey, [...filesOf(draftKey), ...added])
      for (const item of added) startUpload(item, bot)
    },

    remove(draftKey: string, id: string) {
      setFiles(
        draftKey,
        filesOf(draftKey).filter((file) => file.id !== id),
      )
    },

    retryFile: startUpload,

    /** The service has the file by now, whatever its first upload came to. */
    markStored(id: string, stored: Partial<Attachment>) {
      changeFile(id, { ...stored, status: 'ready', error: undefined })
    },

    submitTo,

    submit(
      bot: string,
      text: string,
      reply?: string | null,
      mode?: string,
      draftKey = bot,
      getsCopies = false,
    ): string | false {
      const [id] = submitTo([{ bot, reply, getsCopies }], text, draftKey, mode) || []
      return id ?? false
    },

    retry: ({ id }: Pick<OutgoingAttachmentMessage, 'id'>) => void deliver(id),

    /** Takes the files of a failed message back into its bot's draft; the caller does the same with its text. */
    edit({ id }: Pick<OutgoingAttachmentMessage, 'id'>) {
      const message = store.getState().outgoing.find((each) => each.id === id)
      if (message?.status !== 'error' || delivering.has(message.bot)) return false
      if (!message.files.some(({ status }) => status === 'error')) return false
      dropMessage(id)
      setFiles(message.bot, [...message.files, ...filesOf(message.bot)])
      return true
    },
  }
}

export type AttachmentDrafts = ReturnType<typeof createAttachmentDrafts>

function tooLarge({ size }: Pick<Attachment, 'size'>) {
  return new Error(
    t(
      'File too large: {{v0}} MB. Maximum size is 25 MB. Choose a smaller file or compress it before attaching.',
      { v0: megabytes(size) },
    ),
  )
}

function messageOf(error: unknown) {
  return error instanceof Error ? error.message : String(error)
}
