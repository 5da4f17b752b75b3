import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import { findLiveRecord } from '../live-meetings/live-record.ts'
import { isWhole, mediaOf, signedMediaPath } from '../recording-media.ts'
import type { Account } from '../world.ts'
import { meetingsOf } from './meeting-records.ts'
import { readBody, refuse, type SignedIn } from './requests.ts'

/** What happens to a recording once it is here, with the seconds that each step takes. */
const steps = [
  ['queued', 1],
  ['preparing', 2],
  ['transcribing', 4],
  ['ready', 0],
] as const

const retention = 90 * 24 * 60 * 60_000

/** How a recording made on the user's computer arrives, and is played. */
export function recordings({ world, addresses, now, botPace = 1, closing }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  const find = (account: Account, id: string) =>
    meetingsOf(account).find((meeting) => meeting.id === id) ?? refuse(404, 'Meeting not found')

  function requireUploading(account: Account, id: string) {
    const meeting = find(account, id)
    return meeting.status === 'uploading' ? meeting : refuse(409, 'This recording is complete.')
  }

  async function work(account: Account, id: string) {
    for (const [status, seconds] of steps) {
      const meeting = meetingsOf(account).find((known) => known.id === id)
      if (!meeting || closing.aborted) return
      // Nothing here can hear the file; what was said is known from the live transcription.
      if (status === 'ready') meeting.utterances ??= findLiveRecord(account, id)?.utterances
      meeting.status = status
      world.announce(account.user.id, { type: 'recordings', entity: id })
      world.announce(account.user.id, { type: 'meetings', entity: id })
      if (seconds * botPace > 0)
        await new Promise((resolve) => setTimeout(resolve, seconds * botPace * 1000).unref())
    }
  }

  routes.post('/recordings/:id/manifest', async (request) => {
    const { account } = request.var
    const { id } = requireUploading(account, request.req.param('id'))
    const { tracks } = await readBody(request)
    if (typeof tracks !== 'object' || tracks === null) refuse(422, 'tracks must name each track’s size.')
    const known = mediaOf(account).get(id)
    const announced = Object.entries(tracks).map(([track, size]) => {
      const before = known?.get(track)
      return [track, before && before.size === size ? before : { size, parts: [] }] as const
    })
    mediaOf(account).set(id, new Map(announced))
    return request.json({})
  })

  routes.post('/recordings/:id/upload', async (request) => {
    const { account } = request.var
    const { id } = requireUploading(account, request.req.param('id'))
    const { track, part } = await readBody(request)
    if (typeof track !== 'string' || !mediaOf(account).get(id)?.has(track) || !Number.isInteger(part))
      refuse(422, 'The recording has no such track.')
    const path = signedMediaPath(account, id, track, Number(part))
    const headers = { 'Content-Type': 'application/octet-stream', 'If-None-Match': '*' }
    return request.json({ url: new URL(path, addresses.apiUrl).href, headers })
  })

  routes.post('/recordings/:id/finalize', (request) => {
    const { account } = request.var
    const { id } = requireUploading(account, request.req.param('id'))
    const tracks = [...(mediaOf(account).get(id)?.values() ?? [])]
    if (tracks.length === 0 || !tracks.every(isWhole)) refuse(409, 'Parts of this recording are missing.')
    void work(account, id)
    return request.json({})
  })

  routes.get('/recordings/:id/playback', (request) => {
    const { account } = request.var
    const { id, status, started_at = '' } = find(account, request.req.param('id'))
    const tracks = mediaOf(account).get(id)
    if (!tracks || status === 'uploading') refuse(404, 'This meeting has no recording.')
    const address = (track: string) => new URL(signedMediaPath(account, id, track), addresses.apiUrl).href
    return request.json({
      ...(tracks.has('audio') && { audio: address('audio') }),
      ...(tracks.has('video') && { video: address('video') }),
      expires_at: new Date(Date.parse(started_at) + retention).toISOString(),
      url_expires_at: new Date(now() + 3_600_000).toISOString(),
    })
  })

  return routes
}
