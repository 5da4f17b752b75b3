import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Attachment } from '#common/records/attachment.ts'
import type { Account } from './world.ts'

/** A file of a conversation. A photo may arrive as a prepared preview first and whole later. */
export type StoredFile = {
  id: string
  bot: string
  name: string
  mimeType: string
  size: number
  /** The whole file, once it is here. */
  bytes?: Uint8Array<ArrayBuffer>
  preview?: { bytes: Uint8Array<ArrayBuffer>; mimeType: string }
}

const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

export const isUuid = (value: unknown): value is string => typeof value === 'string' && uuid.test(value)

const storedName = (file: StoredFile) => `${file.id}-${file.name.replace(/[/\\]/g, '_')}`

/** The file as messages and upload answers carry it. Clients find the bot in the fifth piece of `workspace`. */
export function attachmentOf(account: Account, file: StoredFile): Attachment {
  return {
    name: file.name,
    mimeType: file.mimeType,
    size: file.size,
    path: `${account.user.id}/${storedName(file)}`,
    workspace: `/workspace/${account.user.id}/bots/${file.bot}/${storedName(file)}`,
    attachment_id: file.id,
    upload_status: file.bytes ? 'ready' : 'pending',
    vision_ready:
      file.preview !== undefined || (file.bytes !== undefined && file.mimeType.startsWith('image/')),
    client_prepared: file.preview !== undefined,
  }
}

/** Finds a file by the `path` or the `workspace` of its attachment. */
export function findFile(account: Account, path: string) {
  const file = account.files.get(path.slice(path.lastIndexOf('/') + 1).slice(0, 36))
  if (!file) return undefined
  const attachment = attachmentOf(account, file)
  return path === attachment.path || path === attachment.workspace ? file : undefined
}

const signingKey = randomBytes(32)
const sign = (text: string) => createHmac('sha256', signingKey).update(text).digest('hex')

/** The query of an address whose holder may use what lies at the path for an hour. */
export function signedQuery(path: string, { download = false } = {}) {
  const query = `expires=${Date.now() + 3_600_000}&download=${download}`
  return `${query}&signature=${sign(`${path}?${query}`)}`
}

/** The part of a signed address after the service's base. */
export function signedFilePath(account: Account, file: StoredFile, { download }: { download: boolean }) {
  const { path } = attachmentOf(account, file)
  const encoded = path.split('/').map(encodeURIComponent).join('/')
  return `/storage/v1/object/sign/attachments/${encoded}?${signedQuery(path, { download })}`
}

export function isSigned(path: string, query: { expires?: string; download?: string; signature?: string }) {
  const expected = sign(`${path}?expires=${query.expires}&download=${query.download}`)
  const given = query.signature ?? ''
  return (
    given.length === expected.length &&
    timingSafeEqual(Buffer.from(given), Buffer.from(expected)) &&
    Number(query.expires) > Date.now()
  )
}
