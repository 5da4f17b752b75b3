import { Hono } from 'hono'
import { documentOf, refuse } from './application-api/requests.ts'
import type { ServiceContext } from './context.ts'
import { isSigned, signedQuery } from './stored-files.ts'
import type { Account } from './world.ts'

/** A track of a recording as it arrives, part after part. */
export type MediaTrack = { size: number; parts: Uint8Array<ArrayBuffer>[] }

/** By recording and track: "audio", "video" or "preview", a picture from it. */
export const mediaOf = (account: Account) =>
  documentOf(account, '/recording-media', () => new Map<string, Map<string, MediaTrack>>())

export const isWhole = ({ size, parts }: MediaTrack) =>
  size === Object.values(parts).reduce((sum, { byteLength }) => sum + byteLength, 0)

/** The part of an address where a track is read, or one of its parts is written, after the service's base. */
export function signedMediaPath(account: Account, recording: string, track: string, part?: number) {
  const path = [account.user.id, recording, track, ...(part === undefined ? [] : [part])].join('/')
  const query = new URLSearchParams(signedQuery(path))
  // Named as big storage services do: clients know by these names what of an address is only its signature.
  const signature = `X-Amz-Expires=${query.get('expires')}&X-Amz-Signature=${query.get('signature')}`
  return `/storage/v1/object/sign/recordings/${path}?${signature}`
}

const contentTypes: Record<string, string> = { audio: 'audio/mp4', preview: 'image/jpeg' }

/** Takes and gives the sound and picture of recordings. The addresses carry their own permission. */
export function createRecordingStorage({ world }: ServiceContext) {
  const routes = new Hono()

  function find(
    pieces: { owner: string; recording: string; track: string; part?: string },
    query: Record<string, string | undefined>,
  ) {
    const { owner, recording, track, part } = pieces
    const path = [owner, recording, track, ...(part === undefined ? [] : [part])].join('/')
    const { 'X-Amz-Expires': expires, 'X-Amz-Signature': signature } = query
    if (!isSigned(path, { expires, download: 'false', signature })) refuse(403, 'This address has expired.')
    const account = world.accounts.get(owner)
    return (account && mediaOf(account).get(recording)?.get(track)) ?? refuse(404, 'Recording not found')
  }

  routes.put('/storage/v1/object/sign/recordings/:owner/:recording/:track/:part', async (request) => {
    const { parts } = find(request.req.param(), request.req.query())
    const part = Number(request.req.param('part'))
    if (parts[part]) return request.body(null, 412)
    const bytes = new Uint8Array(await request.req.arrayBuffer())
    if (bytes.byteLength !== Number(request.req.header('content-length')))
      refuse(400, 'The part did not arrive whole.')
    parts[part] = bytes
    return request.body(null, 200)
  })

  routes.get('/storage/v1/object/sign/recordings/:owner/:recording/:track', (request) => {
    const { size, parts } = find(request.req.param(), request.req.query())
    const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(request.req.header('range') ?? '') ?? []
    const start = Number(from ?? 0)
    const end = Math.min(to ? Number(to) : size - 1, size - 1)
    if (start > end) return request.body(null, 416, { 'Content-Range': `bytes */${size}` })
    const track = request.req.param('track')
    return request.body(new Uint8Array(Buffer.concat(parts)).slice(start, end + 1), from ? 206 : 200, {
      'Content-Type': contentTypes[track] ?? 'video/mp4',
      // Whoever opens the address saves the file; players don't mind.
      'Content-Disposition': `attachment; filename="meeting-${request.req.param('recording')}.mp4"`,
      'Accept-Ranges': 'bytes',
      ...(from && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    })
  })

  return routes
}
