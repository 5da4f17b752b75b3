/*
 * Uploads the files of questions and keeps the service's record of each, by file id. A file passes
 * the checks in the returned upload, then joins an upload that is running or starts one, which
 * tries a second time with a fresh token if the first is refused. A question can name a file only
 * after its upload has resolved, because records reads finished ones alone.
 */
import { statusOf } from '#common/answer-error.ts'
import { attachmentResponse, attachmentUploadUrl } from '#common/attachment-address.ts'
import { type Attachment, MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { withoutSlash } from '#common/request-path.ts'
import type { Clock } from '../../clock.ts'
import { isLongId } from '../is-long-id.ts'
import type { Answerer } from './live-questions.ts'
import type { Fetch } from './meeting-requests.ts'

/**
 * In milliseconds, so two minutes for each try.
 */
const longestUpload = 120_000

export type LiveFile = { id: string; name: string; mimeType: string; bytes: Uint8Array }

type Options = {
  credentials: (refresh: boolean) => Promise<string>
  clock: Clock
  fetch: Fetch
}

/** The files of a live meeting's questions. Each goes to the service once. */
export function createLiveAttachments({ credentials, clock, fetch }: Options) {
  // Holds only what is under way; an entry goes when its upload ends, whether it worked or not.
  const uploads = new Map<string, Promise<Attachment>>()
  const uploaded = new Map<string, Attachment>()

  async function send(url: string, { mimeType, bytes }: LiveFile, refresh: boolean) {
    const token = await credentials(refresh)
    const patience = new AbortController()
    // The wait for the token is not counted. Reading the answer is, as the timer stops only in the
    // finally block.
    const stopWaiting = clock.after(longestUpload, () => patience.abort(new Error('Upload failed')))
    try {
      const answer = await fetch(url, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': mimeType || 'application/octet-stream' },
        body: bytes as Uint8Array<ArrayBuffer>,
        signal: patience.signal,
      })
      return (await attachmentResponse(answer)) as Attachment
    } finally {
      stopWaiting()
    }
  }

  async function upload({ bot, uploadUrl }: Answerer, file: LiveFile) {
    if (!uploadUrl) throw new Error('File upload service unavailable')
    const { id, name, mimeType, bytes } = file
    const described = { attachment_id: id, name, mimeType, size: bytes.byteLength }
    const url = attachmentUploadUrl(withoutSlash(uploadUrl), bot, described)
    // Only a 401 leads to another try, once and with refreshed credentials; other errors go
    // straight to the caller.
    const record = await send(url, file, false).catch((error) => {
      if (statusOf(error) !== 401) throw error
      return send(url, file, true)
    })
    uploaded.set(id, record)
    return record
  }

  return {
    async upload(answerer: Answerer, file: LiveFile): Promise<Attachment> {
      const { id, name, mimeType, bytes } = file
      const isValid = isLongId(id) && name && name.length <= 1_024 && mimeType.length <= 255
      if (!isValid || bytes.byteLength > MAX_ATTACHMENT_BYTES)
        throw new Error('Files must be 25 MB or smaller')
      const known = uploaded.get(id)
      if (known) return known
      // Two calls with the same id share one promise. A failed one is removed, so the next call
      // sends the file again.
      const running = uploads.get(id) ?? upload(answerer, file).finally(() => uploads.delete(id))
      uploads.set(id, running)
      return running
    },
    /** The files of a question, which must all have arrived. */
    records(ids: readonly string[]) {
      if (ids.length > 100) throw new Error('Too many attachments')
      // The result has the order of the ids, and a single unfinished file fails the whole
      // question.
      return ids.map((id) => {
        const record = uploaded.get(id)
        if (!record) throw new Error('Wait for attachments to finish uploading')
        return record
      })
    },
  }
}
