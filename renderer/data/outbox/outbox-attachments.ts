import { AnswerError } from '#common/answer-error.ts'
import { attachmentManifest } from '#common/attachment-address.ts'
import { type Attachment, MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import type { QueueStorage } from '../queue-storage.ts'
import type { LocalAttachment } from '../uploads/local-attachment.ts'
import type { OutboxEntry } from './outbox-entry.ts'

type AttachmentTransport = {
  /** Brings a file to the service and answers with the service's record of it. */
  upload(file: LocalAttachment): Promise<Partial<Attachment>>
  /** Waits until the service has the whole of a file that it knows. */
  finish(file: LocalAttachment): Promise<Partial<Attachment>>
}

const uploadsAtOnce = 3

/** Uploads what the message's bot could not open yet and resolves with the body to send. */
export async function prepareOutboxAttachments(
  entry: OutboxEntry,
  storage: Pick<QueueStorage<OutboxEntry>, 'update'>,
  { upload, finish }: AttachmentTransport,
) {
  const files = entry.body.attachments ?? []
  // Written after every step: what is uploaded stays so over a reload.
  const save = () => storage.update(entry, { body: entry.body })

  const missing = files.filter((file) => !file.workspace)
  for (let start = 0; start < missing.length; start += uploadsAtOnce) {
    const results = await Promise.allSettled(
      missing.slice(start, start + uploadsAtOnce).map(async (file) => {
        if (file.size > MAX_ATTACHMENT_BYTES) throw new AnswerError('Files must be smaller than 25 MB.', 422)
        Object.assign(file, await upload(file))
        file.status = file.upload_status === 'ready' ? 'ready' : 'uploading'
      }),
    )
    await save()
    const failure = results.find((result) => result.status === 'rejected')
    if (failure) throw failure.reason
  }

  const unfinished = files.filter(
    (file) => file.attachment_id && !file.vision_ready && file.upload_status !== 'ready',
  )
  if (unfinished.length) {
    await Promise.all(
      unfinished.map(async (file) => {
        Object.assign(file, await finish(file))
        file.status = 'ready'
      }),
    )
    await save()
  }

  return { ...entry.body, mode: 'interrupt', attachments: files.map(attachmentManifest) }
}
