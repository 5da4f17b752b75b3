import { AnswerError, isFinalRefusal } from '#common/answer-error.ts'
import { attachmentId, attachmentManifest } from '#common/attachment-address.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { withNamedLock } from '../named-lock.ts'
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

/**
 * The files on their way to the service, kept on the device until it has them whole. Of a photo it sends a small copy
 * first, so that the message can go and its bot can see the picture at once.
 */
export function createAttachmentUploadQueue({
  storage,
  prepare,
  preview,
  original,
  status,
  onStored,
}: UploadQueueOptions) {
  let owner: string | null = null
  let generation = 0
  let loading: Promise<void> = Promise.resolve()
  let admission: Promise<unknown> = Promise.resolve()
  const entries = new Map<string, AttachmentUploadEntry>()
  const completed = new Map<string, ServiceRecord>()
  /** Refused for good: sent again only when something may have changed, not by the clock. */
  const refused = new Set<string>()
  const preparations = new Map<string, Promise<ServiceRecord>>()
  const originals = new Map<string, Promise<ServiceRecord>>()
  const retries = createRetryTimer(() => void sendHeld((key) => !refused.has(key)), {
    cap: 60_000,
    doublings: 6,
  })
  const withSlot = createSlots(uploadsAtOnce)

  const keyOf = ({ owner: user, id }: { owner: string; id: string }) => `${user}/${id}`

  function requireOwner(user: string) {
    if (user !== owner) throw new Error('Account changed')
  }

  async function admit(user: string, bot: string, file: LocalAttachment) {
    requireOwner(user)
    const id = attachmentId(file)
    const held = entries.get(keyOf({ owner: user, id }))
    if (held) return held
    const given = file.blob ?? file.file
    if (!given) throw originalMissing()
    const blob = new Blob([await given.arrayBuffer()], { type: given.type })
    await makeRoom(file.size)
    const { name, mimeType, size, path, workspace } = file
    const { attachment_id, vision_ready, client_prepared, upload_status } = file
    const local = { id, name, mimeType, size, path, blob, workspace }
    const entry: AttachmentUploadEntry = {
      owner: user,
      id,
      path: bot,
      body: { attachments: [{ ...local, attachment_id, vision_ready, client_prepared, upload_status }] },
      createdAt: new Date().toISOString(),
      state: 'pending',
    }
    await storage.put(entry)
    requireOwner(user)
    entries.set(keyOf(entry), entry)
    return entry
  }

  /** Files that the service has refused give way to new ones, oldest first; all others keep their place. */
  async function makeRoom(size: number) {
    let kept = [...entries.values()]
    const dropped: AttachmentUploadEntry[] = []
    const bytes = () => kept.reduce((sum, { body }) => sum + body.attachments[0].size, size)
    while (kept.length >= mostFiles || bytes() > mostBytes) {
      const oldest = kept.find((entry) => refused.has(keyOf(entry)))
      if (!oldest) {
        throw new Error('Pending uploads exceed local storage limits. Let uploads finish before adding more.')
      }
      kept = kept.filter((entry) => entry !== oldest)
      dropped.push(oldest)
    }
    for (const entry of dropped) {
      await storage.remove(entry)
      entries.delete(keyOf(entry))
    }
  }

  /** Runs one task for each entry; who asks again gets the running one. */
  function once(
    tasks: Map<string, Promise<ServiceRecord>>,
    entry: AttachmentUploadEntry,
    work: () => Promise<ServiceRecord>,
  ) {
    const key = keyOf(entry)
    const running = tasks.get(key)
    if (running) return running
    refused.delete(key)
    const task = work()
      .catch((error) => {
        if (isFinalRefusal(error)) refused.add(key)
        throw error
      })
      .finally(() => {
        tasks.delete(key)
        const isIdle = (held: string) => !refused.has(held) && !preparations.has(held) && !originals.has(held)
        if ([...entries.keys()].some(isIdle)) retries.schedule()
      })
    tasks.set(key, task)
    return task
  }

  /** Resolves as soon as the file's message can go. */
  function prepareEntry(entry: AttachmentUploadEntry) {
    return once(preparations, entry, async () => {
      requireOwner(entry.owner)
      const [file] = entry.body.attachments
      const isVisible = file.vision_ready || (await sendPreview(entry))
      const whole = sendOriginal(entry)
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
      requireOwner(entry.owner)
      if (photo) Object.assign(file, await preview(entry.owner, entry.path, file, photo))
      else file.preparationUnsupported = true
      await storage.update(entry, { body: entry.body })
      return photo !== null
    })
  }

  function sendOriginal(entry: AttachmentUploadEntry) {
    return once(originals, entry, () =>
      inTurn(entry, async (isStored) => {
        const { owner: user, path: bot, body } = entry
        const [file] = body.attachments
        // A record that is gone tells that another tab has brought the file to the service.
        let answer = isStored ? undefined : await status(user, bot, file).catch(() => undefined)
        if (answer?.upload_status !== 'ready') {
          answer = await withSlot(() => {
            requireOwner(user)
            return original(user, bot, file)
          })
        }
        if (answer.upload_status !== 'ready') throw new Error('Original is still uploading')
        // The service has the file whether or not its record can be removed: one left over is sent again later.
        await storage.remove(entry).catch(() => {})
        complete(keyOf(entry), answer)
        onStored?.(entry.id, answer)
        return answer
      }),
    )
  }

  function complete(key: string, answer: ServiceRecord) {
    completed.set(key, answer)
    const [oldest] = completed.keys()
    if (completed.size > rememberedAnswers && oldest !== undefined) completed.delete(oldest)
    entries.delete(key)
    retries.reset()
  }

  /** One tab at a time works on a file, and each sees first what the others have done. */
  function inTurn<Result>(entry: AttachmentUploadEntry, work: (isStored: boolean) => Promise<Result>) {
    return withNamedLock(`attachment-uploads/${keyOf(entry)}`, async () => {
      const stored = await storage.read(entry)
      const [file] = entry.body.attachments
      if (stored) Object.assign(file, stored.body.attachments[0], { blob: file.blob })
      return work(stored !== undefined)
    })
  }

  async function sendHeld(isDue: (key: string) => boolean) {
    retries.cancel()
    try {
      await loading
    } catch {
      return // Whoever set the owner has been told.
    }
    for (const [key, entry] of entries) {
      if (isDue(key)) prepareEntry(entry).catch(() => {}) // Its own end schedules the next try.
    }
  }

  const wake = () => void sendHeld(() => true)

  async function load(user: string) {
    const mine = generation
    try {
      const stored = await storage.load(user)
      if (generation !== mine) return
      for (const entry of stored) entries.set(keyOf(entry), entry)
      wake()
    } catch (error) {
      if (generation === mine) {
        owner = null
        loading = Promise.resolve()
      }
      throw error
    }
  }

  return {
    /** Goes on with the files of another user, or of none; resolves once they are loaded. */
    setOwner(next: string | null) {
      if (next === owner) return loading
      owner = next
      generation += 1
      retries.end()
      for (const memory of [entries, completed, refused]) memory.clear()
      loading = next === null ? Promise.resolve() : load(next)
      return loading
    },

    /** Resolves with the record to send: after the small copy of a photo, after the whole of any other file. */
    async enqueue(user: string, bot: string, file: LocalAttachment): Promise<ServiceRecord> {
      requireOwner(user)
      await loading
      const done = completed.get(keyOf({ owner: user, id: attachmentId(file) }))
      if (done) return done
      if (file.upload_status === 'ready') return attachmentManifest(file)
      const admitted = admission.then(() => admit(user, bot, file))
      admission = admitted.catch(() => {})
      return prepareEntry(await admitted)
    },

    /** Resolves once the service has the whole file. */
    async finish(user: string, bot: string, file: LocalAttachment): Promise<ServiceRecord> {
      await loading
      const id = attachmentId(file)
      const key = keyOf({ owner: user, id })
      const done = completed.get(key)
      if (done) return done
      // Another tab may have begun the upload.
      const entry = entries.get(key) ?? (await storage.read({ owner: user, id }))
      if (entry) {
        await prepareEntry(entry)
        return completed.get(key) ?? sendOriginal(entry)
      }
      const known = await status(user, bot, file)
      if (known.upload_status === 'ready') return known
      throw originalMissing()
    },

    /** Tries everything now: the network or the user may be back. */
    wake,
  }
}
