/*
 * Checks what the overlay's page sends before it is passed on, and throws at the first thing that
 * doesn't fit. Both functions need a running meeting whose id equals the one in the request, and
 * return a new object with the known fields only.
 */
import type { LiveAttachmentUpload, LiveQuestionRequest } from '#bridge/contract.ts'
import { MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { isLongId } from '../is-long-id.ts'

/** Rejects a file that isn't one, or isn't for the meeting that runs. */
export function requireUpload(value: unknown, meeting: string | undefined): LiveAttachmentUpload {
  // `Object` turns null or undefined into an empty object, so such input fails the check below
  // instead of the destructuring.
  const { meeting_id, id, name, mimeType, bytes } = Object(value)
  const isValid =
    meeting !== undefined &&
    meeting_id === meeting &&
    isLongId(id) &&
    typeof name === 'string' &&
    name !== '' &&
    name.length <= 1024 &&
    typeof mimeType === 'string' &&
    mimeType.length <= 255 &&
    bytes instanceof Uint8Array &&
    bytes.byteLength <= MAX_ATTACHMENT_BYTES
  if (!isValid) throw new Error('Invalid attachment; maximum file size is 25 MB')
  return { meeting_id, id, name, mimeType, bytes }
}

export function requireQuestion(value: unknown, meeting: string | undefined): Required<LiveQuestionRequest> {
  const { meeting_id, content, request_id, attachment_ids = [] } = Object(value)
  // Files can stand in for words: blank content passes if at least one is attached.
  const hasFiles = Array.isArray(attachment_ids) && attachment_ids.length > 0
  const isValid =
    meeting !== undefined &&
    meeting_id === meeting &&
    typeof content === 'string' &&
    (content.trim() !== '' || hasFiles) &&
    content.length <= 10_000 &&
    isLongId(request_id)
  if (!isValid) throw new Error('Invalid meeting question')
  // The default above replaces only undefined, so null is turned away here.
  if (!Array.isArray(attachment_ids) || attachment_ids.length > 100 || !attachment_ids.every(isLongId))
    throw new Error('Invalid attachments')
  return { meeting_id, content, request_id, attachment_ids }
}
