import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import { attachmentOf, findFile, signedFilePath } from '../stored-files.ts'
import { readBody, refuse, type SignedIn } from './requests.ts'

export function files({ world, addresses }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  routes.get('/files/download', (request) => {
    const { account } = request.var
    const file = findFile(account, request.req.query('path') ?? '')
    if (!file) refuse(404, 'File not found')
    if (!file.bytes && !file.preview) refuse(409, 'The file is still uploading.')
    const download = request.req.query('preview') !== 'true'
    return request.json({ url: addresses.uploadUrl + signedFilePath(account, file, { download }) })
  })

  routes.patch('/files/content', async (request) => {
    const { account } = request.var
    const { path, content, expected_content } = await readBody(request)
    const file = typeof path === 'string' ? findFile(account, path) : undefined
    if (!file?.bytes) refuse(404, 'File not found')
    if (typeof content !== 'string') refuse(422, 'content must be text.')
    if (new TextDecoder().decode(file.bytes) !== expected_content) {
      refuse(409, 'This file was changed elsewhere. Reload to see the newest version.')
    }
    file.bytes = new TextEncoder().encode(content)
    file.size = file.bytes.byteLength
    world.announce(account.user.id, { type: 'resources', entity: file.id, bot: file.bot })
    return request.json(attachmentOf(account, file))
  })

  return routes
}
