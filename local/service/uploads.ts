/*
 * Receives attachment files and hands them out again, with the account's `files` map as the shared
 * store. An upload is checked against its description, put in the map, passed on to the messages
 * that show it and then announced. A download needs no session: its signature is checked first,
 * and the owner and path lead to the file.
 */
import { Hono } from 'hono'
import { refuse, requireBot, requireId } from './application-api/requests.ts'
import type { ServiceContext } from './context.ts'
import { refreshAttachments } from './conversations.ts'
import { attachmentOf, findFile, isSigned, type StoredFile } from './stored-files.ts'
import type { Account } from './world.ts'

/**
 * 25 × 1024 × 1024; a file of exactly this size still passes.
 */
const mostBytes = 26_214_400

/** The file that an upload request describes, the one known before if it was announced already. */
export function describedFile(
  account: Account,
  { bot, attachment }: { bot: string; attachment: string },
  { name, size, mime }: Record<string, string | undefined>,
): StoredFile {
  // Nothing is stored here, so the caller decides what to keep. The steps count on `refuse` not
  // returning.
  const id = requireId(attachment, 'The attachment id')
  requireBot(account, bot)
  const known = account.files.get(id)
  if (known && known.bot !== bot) refuse(409, 'This file belongs to another conversation.')
  // A missing size becomes NaN and is refused, like 1.5 or -1; 0 is allowed.
  const bytes = Number(size)
  if (!name || !Number.isInteger(bytes) || bytes < 0)
    refuse(422, 'The request needs the file’s name and size.')
  if (bytes > mostBytes) refuse(413, 'Files can have up to 25 MB.')
  // For a known file the earlier record wins over the name and size in this request. If 10 bytes
  // were announced, an upload of 12 fails even when its own query says 12.
  return known ?? { id, bot, name, size: bytes, mimeType: mime || 'application/octet-stream' }
}

/** Stores whole files and serves them back under signed addresses. */
export function createUploads(context: ServiceContext) {
  const { world, authenticate } = context
  const routes = new Hono()

  routes.post('/v2/bots/:bot/attachments/:attachment', async (request) => {
    const account = authenticate(request.req.raw)
    const file = describedFile(account, request.req.param(), request.req.query())
    const bytes = new Uint8Array(await request.req.arrayBuffer())
    if (bytes.byteLength !== file.size) refuse(400, 'The file did not arrive whole.')
    const stored = { ...file, bytes }
    // Stored before the announcement, so a client that reacts to it at once finds the bytes.
    account.files.set(file.id, stored)
    refreshAttachments(context, account, stored)
    world.announce(account.user.id, { type: 'resources', entity: file.id, bot: file.bot })
    return request.json(attachmentOf(account, stored))
  })

  // The address carries its own permission, so that an image, a player or a download can read it.
  routes.get('/storage/v1/object/sign/attachments/:owner/:name', (request) => {
    const { owner, name } = request.req.param()
    const path = `${owner}/${name}`
    const { expires, download, signature } = request.req.query()
    if (!isSigned(path, { expires, download, signature })) refuse(403, 'This address has expired.')
    // Accounts are keyed by user id, so the owner in the address is that id.
    const account = world.accounts.get(owner)
    const file = account && findFile(account, path)
    // Uploaded bytes come first, then the preview; a file that has neither is answered with 404.
    const content = file?.bytes ? { bytes: file.bytes, mimeType: file.mimeType } : file?.preview
    if (!file || !content) refuse(404, 'File not found')
    const isText = content.mimeType.startsWith('text/')
    return request.body(content.bytes, 200, {
      'Content-Type': isText ? `${content.mimeType}; charset=utf-8` : content.mimeType,
      ...(download === 'true' && {
        'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.name)}`,
      }),
    })
  })

  return routes
}
