import { createStore } from 'zustand/vanilla'
import { attachmentManifest } from '#common/attachment-address.ts'
import { messageOf } from '#common/message-of.ts'
import { type Attachment, MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { t } from '#renderer/data/texts.ts'
import type { LocalAttachment, uploadChatAttachment } from '#renderer/data/uploads.ts'
import { megabytes } from '#renderer/kit/file-types.ts'

/** A file of an unsent message. It uploads while its message is being written. */
export type AttachmentDraft = Attachment & {
  /** The upload queue knows the file by it. */
  id: string
  /** The bot that it is uploaded for. */
  bot: string
  file: File
  /** Its bytes as they were when it was attached: what the disk holds may change or go at any time. */
  blob?: Blob
  status: 'uploading' | 'ready' | 'error'
  error?: string
  /** The upload in progress; never rejects. */
  task?: Promise<void>
}

/** By draft: a conversation's is its bot's id. */
type AttachmentState = Readonly<Record<string, readonly AttachmentDraft[]>>

type Options = {
  owner: string | null
  upload: typeof uploadChatAttachment
}

/** The files that one user has attached and not sent yet. */
export function createAttachmentDrafts({ owner, upload }: Options) {
  const store = createStore<AttachmentState>(() => ({}))

  const filesOf = (draftKey: string) => store.getState()[draftKey] ?? []

  function setFiles(draftKey: string, files: readonly AttachmentDraft[]) {
    store.setState({ [draftKey]: files })
  }

  function changeFile(id: string, change: Partial<AttachmentDraft>) {
    for (const [key, files] of Object.entries(store.getState())) {
      if (!files.some((file) => file.id === id)) continue
      setFiles(
        key,
        files.map((file) => (file.id === id ? { ...file, ...change } : file)),
      )
    }
  }

  function createDraft(file: File, bot: string): AttachmentDraft {
    const id = crypto.randomUUID()
    const { name, type, size } = file
    const path = `${owner}/${id}-${name.replace(/[/\\]/g, '_')}`
    return { id, bot, file, name, mimeType: type, size, path, status: 'uploading' }
  }

  function startUpload(item: AttachmentDraft) {
    if (item.status === 'ready' || item.task || !owner) return
    const work = async () => {
      if (item.size > MAX_ATTACHMENT_BYTES) throw new Error(tooLargeText(item))
      const blob = item.blob ?? new Blob([await item.file.arrayBuffer()], { type: item.file.type })
      changeFile(item.id, { blob })
      return upload(item.bot, { ...item, blob }, owner)
    }
    const settle = (change: Partial<AttachmentDraft>) => changeFile(item.id, { ...change, task: undefined })
    const task = work().then(
      (stored) => settle({ ...stored, status: 'ready' }),
      (error: unknown) => settle({ status: 'error', error: messageOf(error) }),
    )
    changeFile(item.id, { status: 'uploading', error: undefined, task })
  }

  return {
    getSnapshot: store.getState,
    subscribe: store.subscribe,
    filesOf,

    /** The draft's files as a message takes them along. No bot can open another one's uploads: it gets its own copy. */
    filesToSend: (draftKey: string, recipient: string): LocalAttachment[] =>
      filesOf(draftKey).map((file) => ({
        ...attachmentManifest(file.bot === recipient ? file : createDraft(file.file, recipient)),
        blob: file.blob ?? file.file,
      })),

    clear: (draftKey: string) => setFiles(draftKey, []),

    /** Attaches files to a draft and uploads them for the bot. */
    add(bot: string, files: readonly File[], draftKey = bot) {
      if (!owner) return
      const added = files.map((file) => createDraft(file, bot))
      setFiles(draftKey, [...filesOf(draftKey), ...added])
      for (const item of added) startUpload(item)
    },

    /** Uploads the draft's files for another bot, as they were when they were attached. */
    readdress(draftKey: string, bot: string) {
      const files = filesOf(draftKey).map(({ file, blob }) => ({ ...createDraft(file, bot), blob }))
      setFiles(draftKey, files)
      for (const item of files) startUpload(item)
    },

    /** Attaches again what was attached before the page was loaded anew. */
    restore(draftKey: string, draft: Omit<AttachmentDraft, 'file' | 'task'>) {
      const file = new File([draft.blob ?? ''], draft.name, { type: draft.mimeType })
      const item = { ...draft, file }
      setFiles(draftKey, [...filesOf(draftKey), item])
      startUpload(item)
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
  }
}

export type AttachmentDrafts = ReturnType<typeof createAttachmentDrafts>

export function tooLargeText({ size }: Pick<Attachment, 'size'>) {
  return t(
    'File too large: {{v0}} MB. Maximum size is 25 MB. Choose a smaller file or compress it before attaching.',
    { v0: megabytes(size) },
  )
}
