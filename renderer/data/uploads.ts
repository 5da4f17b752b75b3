import { attachmentId, attachmentResponse, attachmentUploadUrl } from '#common/attachment-address.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { requestPath } from '#common/request-path.ts'
import { chatTransport, fileUploadTransport, initialize, onSession } from './client.ts'
import { prepareChatPhoto } from './photo-preparation.ts'
import { browserOutboxStorage } from './queue-storage.ts'
import { runtimeFor, type TransportOf } from './runs.ts'
import { timeLimits } from './time-limits.ts'
import { createAttachmentUploadQueue } from './uploads/attachment-upload-queue.ts'
import type { LocalAttachment } from './uploads/local-attachment.ts'

export { isPhotoAttachment } from './photo-preparation.ts'
export type { LocalAttachment } from './uploads/local-attachment.ts'

type StoredListener = (id: string, stored: Partial<Attachment>) => void
const storedListeners = new Set<StoredListener>()

/** Tells of every file that the service has in full: one that failed at first may have got there later. */
export function onAttachmentStored(listener: StoredListener) {
  storedListeners.add(listener)
  return () => void storedListeners.delete(listener)
}

/** The page's files on their way to the service. */
export const attachmentUploads = createAttachmentUploadQueue({
  storage: browserOutboxStorage('tandelo-attachment-uploads'),
  prepare: prepareChatPhoto,
  async preview(owner, bot, file, { blob, mimeType }) {
    const { base, fetch } = await runtimeFor(owner, chatTransport)
    const answer = await fetch(attachmentUploadUrl(base, bot, file, true), {
      method: 'POST',
      headers: { 'Content-Type': mimeType },
      body: blob,
      signal: AbortSignal.timeout(timeLimits.preview),
    })
    return attachmentResponse(answer)
  },
  async original(owner, bot, file) {
    const uploads = fileUploadTransport(owner)
    if (!uploads) throw new Error('File upload service is not configured')
    const { base, fetch } = uploads
    const answer = await fetch(attachmentUploadUrl(base, bot, file), {
      method: 'POST',
      headers: { 'Content-Type': file.mimeType || 'application/octet-stream' },
      body: file.blob,
      signal: AbortSignal.timeout(timeLimits.file),
    })
    return attachmentResponse(answer)
  },
  status: (owner, bot, file) => readAttachmentStatus(owner, bot, file, chatTransport),
  onStored(id, stored) {
    for (const listener of storedListeners) listener(id, stored)
  },
})

onSession((session) => attachmentUploads.setOwner(session?.user.id ?? null))
addEventListener('online', attachmentUploads.wake)
addEventListener('focus', attachmentUploads.wake)
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState === 'visible') attachmentUploads.wake()
})

async function readAttachmentStatus(
  owner: string,
  bot: string,
  file: LocalAttachment,
  transport: TransportOf,
) {
  const { base, fetch } = await runtimeFor(owner, transport)
  const url = attachmentUploadUrl(base, bot, file)
  return attachmentResponse(await fetch(url, { signal: AbortSignal.timeout(timeLimits.read) }))
}

/** Asks the runtime to make the bot see a file that came without a preview. */
export async function finishDirectAttachment(
  owner: string,
  bot: string,
  file: LocalAttachment,
  transport: TransportOf,
) {
  const { base, fetch } = await runtimeFor(owner, transport)
  const path = requestPath('v2', 'bots', bot, 'attachments', attachmentId(file), 'finish')
  return attachmentResponse(
    await fetch(base + path, { method: 'POST', signal: AbortSignal.timeout(timeLimits.file) }),
  )
}

/** Brings a file to its bot; resolves with the fields that its message needs. */
export async function uploadChatAttachment(bot: string, file: LocalAttachment, owner?: string) {
  const user = await signedInUser()
  if (owner && owner !== user) throw new Error('Account changed')
  return attachmentUploads.enqueue(user, bot, file)
}

/** Tries again to complete a file that a sent message already shows. */
export async function retryChatAttachment(file: LocalAttachment) {
  const user = await signedInUser()
  attachmentUploads.wake()
  const bot = file.workspace?.split('/')[4]
  if (!bot) throw new Error('Original is not saved on this device. Reattach the file to retry.')
  return file.client_prepared
    ? attachmentUploads.finish(user, bot, file)
    : finishDirectAttachment(user, bot, file, chatTransport)
}

/** Resolves once the queue has the user's files. */
async function signedInUser() {
  const session = await initialize()
  if (!session) throw new Error('Account changed')
  await attachmentUploads.setOwner(session.user.id)
  return session.user.id
}
