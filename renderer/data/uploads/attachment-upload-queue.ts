import { AnswerError, isFinalRefusal } from '#common/answer-error.ts'
import { attachmentId, attachmentManifest } from '#common/attachment-address.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { withNamedLock } from '../named-lock.ts'
import { createPerOwner } from '../per-owner.ts'
import { isPhotoAttachment, type PreparedPhoto } from '../photo-preparation.ts'
import type { QueueStorage } from '../queue-storage.ts'
import { createRetryTimer } from '../retry-timer.ts'
import { createSlots } from '../slots.ts'
import type { LocalAttachment } from './local-attachment.ts'

/** A file that the service doesn't have in full yet. */
export type AttachmentUploadEntry = {
  owner: string
  id: string
  /** The bot's id. */
  path: string
  body: { attachments: [LocalAttachment] }
  createdAt: string
  state: 'pending'
}

type ServiceRecord = Partial<Attachment>

type Upload = {
  entry: AttachmentUploadEntry
  /** What runs for the file until its message can go. Who asks again gets the same. */
  preparation?: Promise<ServiceRecord>
  /** The upload of the whole file. */
  original?: Promise<ServiceRecord>
  /** Refused for good: sent again only when something may have changed, not by the clock. */
  isRefused?: boolean
}

type Send = (owner: string, bot: string, file: LocalAttachment) => Promise<ServiceRecord>

type UploadQueueOptions = {
  storage: QueueStorage<AttachmentUploadEntry>
  /** Makes a small copy of a photo; null when that can't be done. */
  prepare(file: LocalAttachment): Promise<PreparedPhoto | null>
  preview(owner: string, bot: string, file: LocalAttachment, photo: PreparedPhoto): Promise<ServiceRecord>
  /** Sends the whole file. */
  original: Send
  /** Reads what the service has of a file. */
  status: Send
  /** Told of every file that the service has in full, also when whoever gave it was told of a failure before. */
  onStored?: (id: string, answer: ServiceRecord) => void
}

const mostFiles = 50
const mostBytes = 200 * 1024 * 1024
const uploadsAtOnce = 2
const rememberedAnswers = 256

const originalMissing = () =>
  new AnswerError('Original is not saved on this device. Reattach the file to retry.', 422)

/** Browsers lose stored files. Who still has such a file gives it again; nothing else may wait for it. */
async function hasBytes({ body }: AttachmentUploadEntry) {
  try {
    return Boolean(await body.attachments[0].blob?.slice(0, 1).arrayBuffer())
  } catch {
    return false
  }
}

/** The files on their way to the service, of whoever is signed in. */
export function createAttachmentUploadQueue(options: UploadQueueOptions) {
  const { of, current, setOwner } = createPerOwner((user) => openUserUploads(user, options))
  return {
    /** Goes on with the files of another user, or of none; resolves once they are loaded. */
    setOwner,
    /** Resolves with the record to send: after the small copy of a photo, after the whole of any other file. */
    enqueue: async (user: string, bot: string, file: LocalAttachment) => of(user).enqueue(bot, file),
    /** Resolves once the service has the whole file. */
    finish: async (user: string, bot: string, file: LocalAttachment) => of(user).finish(bot, file),
    /** Tries everything now: the network or the user may be back. */
    wake: () => current()?.wake(),
  }
}

/**
 * One user's files on their way to the service, kept on the device until it has them whole. Of a photo it sends a small
 * copy first, so that the message can go and its bot can see the picture at once.
 */
function openUserUploads(
  owner: string,
  { storage, prepare, preview, original, status, onStored }: UploadQueueOptions,
) {
  let hasEnded = false
  /** By the file's id, as are the service's last answers. */
  const uploads = new Map<string, Upload>()
  const completed = new Map<string, ServiceRecord>()
  const retries = createRetryTimer(() => void sendHeld(({ isRefused }) => !isRefused), {
    cap: 60_000,
    doublings: 6,
  })
  const withSlot = createSlots(uploadsAtOnce)
  const admitInTurn = createSlots(1)

  const loading = load()
  wake()

  /** Nothing more is sent for a user who has left. */
  function requireOwner() {
    if (hasEnded) throw new Error('Account changed')
  }

  function hold(entry: AttachmentUploadEntry) {
    const upload = uploads.get(entry.id) ?? { entry }
    uploads.set(entry.id, upload)
    return upload
  }

  async function admit(bot: string, file: LocalAttachment) {
    requireOwner()
    const id = attachmentId(file)
    const held = uploads.get(id)
    if (held) return held
    const given = file.blob ?? file.file
    if (!given) throw originalMissing()
    const bytes = await given.arrayBuffer().catch(() => {
      throw originalMissing()
    })
    const blob = new Blob([bytes], { type: given.type })
    await makeRoom(file.size)
    const { name, mimeType, size, path, workspace } = file
    const { attachment_id, vision_ready, client_prepared, upload_status } = file
    const local = { id, name, mimeType, size, path, blob, workspace }
    const entry: AttachmentUploadEntry = {
      owner,
      id,
      path: bot,
      body: { attachments: [{ ...local, attachment_id, vision_ready, client_prepared, upload_status }] },
      createdAt: new Date().toISOString(),
      state: 'pending',
    }
    await storage.put(entry)
    return hold(entry)
  }

  /** Files that the service has refused give way to new ones, oldest first; all others keep their place. */
  async function makeRoom(size: number) {
    let kept = [...uploads.values()]
    const dropped: Upload[] = []
    const bytes = () => kept.reduce((sum, { entry }) => sum + entry.body.attachments[0].size, size)
    while (kept.length >= mostFiles || bytes() > mostBytes) {
      const oldest = kept.find(({ isRefused }) => isRefused)
      if (!oldest) {
        throw new Error('Pending uploads exceed local storage limits. Let uploads finish before adding more.')
      }
      kept = kept.filter((upload) => upload !== oldest)
      dropped.push(oldest)
    }
    for (const { entry } of dropped) {
      await storage.remove(entry)
      uploads.delete(entry.id)
    }
  }

  /** Does the work unless it runs already. */
  function once(upload: Upload, task: 'preparation' | 'original', work: () => Promise<ServiceRecord>) {
    async function run() {
      upload.isRefused = false
      try {
        return await work()
      } catch (error) {
        if (isFinalRefusal(error)) upload.isRefused = true
        throw error
      } finally {
        upload[task] = undefined
        const isIdle = (held: Upload) => !held.isRefused && !held.preparation && !held.original
        if (!hasEnded && [...uploads.values()].some(isIdle)) retries.schedule()
      }
    }
    upload[task] ??= run()
    return upload[task]
  }

  /** Resolves as soon as the file's message can go. */
  function prepareUpload(upload: Upload) {
    return once(upload, 'preparation', async () => {
      requireOwner()
      const [file] = upload.entry.body.attachments
      const isVisible = file.vision_ready || (await sendPreview(upload.entry))
      const whole = sendOriginal(upload)
      if (!isVisible) return whole
      whole.catch(() => {}) // Its own end schedules the next try.
      return attachmentManifest(file)
    })
  }

  function sendPreview(entry: AttachmentUploadEntry) {
    const [file] = entry.body.attachments
    if (!isPhotoAttachment(file) || file.preparationUnsupported) return false
    return inTurn(entry, async (isStored) => {
      if (!isStored || file.vision_ready) return file.vision_ready
      const photo = await prepare(file)
      requireOwner()
      if (photo) Object.assign(file, await preview(owner, entry.path, file, photo))
      else file.preparationUnsupported = true
      await storage.update(entry, { body: entry.body })
      return photo !== null
    })
  }

  function sendOriginal(upload: Upload) {
    const { entry } = upload
    return once(upload, 'original', () =>
      inTurn(entry, async (isStored) => {
        const { path: bot, body } = entry
        const [file] = body.attachments
        // A record that is gone tells that another tab has brought the file to the service.
        let answer = isStored ? undefined : await status(owner, bot, file).catch(() => undefined)
        if (answer?.upload_status !== 'ready') {
          answer = await withSlot(() => {
            requireOwner()
            return original(owner, bot, file)
          })
        }
        if (answer.upload_status !== 'ready') throw new Error('Original is still uploading')
        // The service has the file whether or not its record can be removed: one left over is sent again later.
        await storage.remove(entry).catch(() => {})
        complete(entry.id, answer)
        onStored?.(entry.id, answer)
        return answer
      }),
    )
  }

  function complete(id: string, answer: ServiceRecord) {
    completed.set(id, answer)
    const [oldest] = completed.keys()
    if (completed.size > rememberedAnswers && oldest !== undefined) completed.delete(oldest)
    uploads.delete(id)
    retries.reset()
  }

  /** One tab at a time works on a file, and each sees first what the others have done. */
  function inTurn<Result>(entry: AttachmentUploadEntry, work: (isStored: boolean) => Promise<Result>) {
    return withNamedLock(`attachment-uploads/${owner}/${entry.id}`, async () => {
      const stored = await storage.read(entry)
      const [file] = entry.body.attachments
      if (stored) Object.assign(file, stored.body.attachments[0], { blob: file.blob })
      return work(stored !== undefined)
    })
  }

  async function sendHeld(isDue: (upload: Upload) => boolean) {
    retries.cancel()
    try {
      await loading
    } catch {
      return // Whoever set the owner has been told.
    }
    if (hasEnded) return
    for (const upload of uploads.values()) {
      if (isDue(upload)) prepareUpload(upload).catch(() => {}) // Its own end schedules the next try.
    }
  }

  function wake() {
    void sendHeld(() => true)
  }

  async function load() {
    for (const entry of await storage.load(owner)) if (await hasBytes(entry)) hold(entry)
  }

  return {
    loading,
    wake,

    async enqueue(bot: string, file: LocalAttachment): Promise<ServiceRecord> {
      await loading
      const done = completed.get(attachmentId(file))
      if (done) return done
      if (file.upload_status === 'ready') return attachmentManifest(file)
      return prepareUpload(await admitInTurn(() => admit(bot, file)))
    },

    async finish(bot: string, file: LocalAttachment): Promise<ServiceRecord> {
      await loading
      const id = attachmentId(file)
      const done = completed.get(id)
      if (done) return done
      // Another tab may have begun the upload.
      const stored = uploads.has(id) ? undefined : await storage.read({ owner, id })
      const upload = stored && (await hasBytes(stored)) ? hold(stored) : uploads.get(id)
      if (upload) {
        await prepareUpload(upload)
        return completed.get(id) ?? sendOriginal(upload)
      }
      const known = await status(owner, bot, file)
      if (known.upload_status === 'ready') return known
      throw originalMissing()
    },

    end() {
      hasEnded = true
      retries.cancel()
    },
  }
}
