import { AnswerError } from './answer-error.ts'
import type { Attachment } from './records/attachment.ts'
import { requestPath } from './request-path.ts'

/** What tells one attachment from the others; each record of it holds at least one of the three. */
type AttachmentIdentity = { attachment_id?: string; id?: string; path?: string }

/** A file as messages carry it: without its bytes and whatever else a client keeps with it. */
export function attachmentManifest(file: Attachment): Attachment {
  const { name, mimeType, size, path, workspace } = file
  const manifest = { name, mimeType, size, path, workspace }
  if (!file.attachment_id) return manifest
  const { attachment_id, upload_status, vision_ready, client_prepared } = file
  return { ...manifest, attachment_id, upload_status, vision_ready, client_prepared }
}

export function attachmentId({ attachment_id, id, path }: AttachmentIdentity) {
  const found = attachment_id || id || path?.slice(path.lastIndexOf('/') + 1).slice(0, 36)
  if (!found || !/^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i.test(found)) {
    throw new Error('Invalid attachment ID')
  }
  return found
}

/** Where a file's bytes go. A preview has an address of its own, but tells name, size and type of the whole file. */
export function attachmentUploadUrl(
  base: string,
  bot: string,
  file: AttachmentIdentity & Pick<Attachment, 'name' | 'mimeType' | 'size'>,
  preview = false,
) {
  const route = base + requestPath('v2', 'bots', bot, 'attachments', attachmentId(file))
  const mime = file.mimeType || 'application/octet-stream'
  const query = `name=${encodeURIComponent(file.name)}&size=${file.size}&mime=${encodeURIComponent(mime)}`
  return `${route}${preview ? '/preview' : ''}?${query}`
}

/** The service's record of the file. */
export async function attachmentResponse(response: Response): Promise<Partial<Attachment>> {
  const answer = await response.json()
  if (response.ok) return answer
  throw new AnswerError(typeof answer?.detail === 'string' ? answer.detail : 'Upload failed', response.status)
}
