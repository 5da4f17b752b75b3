import type { Attachment } from '#common/records/attachment.ts'
import type { ChatMessageData } from '#common/records/chat-message.ts'
import { t } from '#renderer/data/texts.ts'
import type { LocalAttachment } from '#renderer/data/uploads.ts'

/** A file as cards show it. One with a `status` is still on this device, together with its bytes. */
export type ShownAttachment = LocalAttachment & {
  /** Why the last upload failed. */
  error?: string
}

/** Reads a file from whatever record of the service describes it. */
export function attachmentFrom(record: ChatMessageData): Attachment {
  const { path = '', workspace, attachment_id, upload_status, vision_ready, client_prepared } = record
  const name = record.name || path.slice(path.lastIndexOf('/') + 1) || t('File')
  return {
    path,
    // Stored names begin with the file's id.
    name: name.replace(/^[\da-f-]{36}-/, ''),
    size: record.size ?? record.bytes ?? 0,
    mimeType: record.mimeType ?? record.mime_type ?? '',
    workspace,
    attachment_id,
    upload_status,
    vision_ready,
    client_prepared,
  }
}

/** A photo whose preview has arrived counts as sent: its bot can see it. */
export function attachmentUploading(file: ShownAttachment) {
  if (file.client_prepared && file.vision_ready) return false
  return file.status === 'uploading' || file.upload_status === 'pending'
}

/** Finds the file that a link inside a message leads to. */
export function attachmentForLink<Item extends Attachment>(href: string, items: readonly Item[]) {
  const path = linkedPath(href)
  return path ? items.find((item) => item.path === path || item.workspace === path) : undefined
}

function linkedPath(href: string) {
  const isWebLink = /^https?:/i.test(href)
  const stored = isWebLink
    ? /\/storage\/v1\/object\/(?:sign|authenticated|public)\/attachments\/(.+)$/.exec(
        URL.parse(href)?.pathname ?? '',
      )?.[1]
    : href
  try {
    // Once, and only the path: file names may hold "#", "?" and "%".
    return decodeURIComponent(stored ?? '')
  } catch {
    return undefined
  }
}
