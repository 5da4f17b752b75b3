/*
 * Takes in meeting recordings, moves them through timed processing steps and hands out addresses
 * to play them. A desktop recording starts as `uploading`, names its tracks in the manifest, gets
 * an address for each part and is then finalized; a recording from another source has no upload
 * and starts its steps at once. Both ways lead to `work`, which changes the meeting's status in
 * the background and announces each change. The routes share the account's list of meetings and
 * the tracks that `mediaOf` holds by meeting id.
 */
import { Hono } from 'hono'
import type { Meeting } from '#common/records/meeting.ts'
import type { MeetingNotificationItem } from '#common/records/meeting-notification-item.ts'
import type { ServiceContext } from '../context.ts'
import { findLiveRecord } from '../live-meetings/live-record.ts'
import { notesOf } from '../live-meetings/prepared-sentences.ts'
import { makeJoinedMeeting } from '../lively-account/joined-meeting.ts'
import { isWhole, mediaOf, signedMediaPath } from '../recording-media.ts'
import type { Account } from '../world.ts'
import { meetingsOf, nameOf, requireMeeting } from './meeting-records.ts'
import { documentOf, readBody, refuse, requireId, requireText, type SignedIn } from './requests.ts'

/**
 * The status is set first and then held for the given seconds, so the number is not a delay before
 * it.
 */
type Step = readonly [status: string, seconds: number]

/** An invited assistant waits to be let in, and then listens. */
const joining: readonly Step[] = [
  ['scheduled', 2],
  ['capturing', 8],
]

/** What happens to a recording once it is here, with the seconds that each step takes. */
const processing: readonly Step[] = [
  ['queued', 1],
  ['preparing', 2],
  ['transcribing', 4],
  ['ready', 0],
]

/**
 * Ninety days in milliseconds, counted from the meeting's start when playback reports
 * `expires_at`: a start on 1 March gives 30 May.
 */
const retention = 90 * 24 * 60 * 60_000

/** How a recording made on the user's computer arrives, and is played. */
export function recordings({ world, addresses, now, botPace = 1, closing }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  // Guards the manifest, upload and finalize routes: once `work` has moved the status on, they
  // answer 409 and the tracks can no longer be changed through them.
  function requireUploading(account: Account, id: string) {
    const meeting = requireMeeting(account, id)
    return meeting.status === 'uploading' ? meeting : refuse(409, 'This recording is complete.')
  }

  // Callers don't await this, so it outlives the request that began it. With a `botPace` of 1,
  // `processing` reaches `ready` after 1 + 2 + 4 = 7 seconds, and a joined meeting after 10 more.
  async function work(account: Account, id: string, steps: readonly Step[]) {
    for (const [status, seconds] of steps) {
      // Looked up anew in every round, because the meeting may have been deleted, or the service
      // may be closing, during the wait before.
      const meeting = meetingsOf(account).find((known) => known.id === id)
      if (!meeting || closing.aborted) return
      // Content and notification are put in place before the status changes, so a client that
      // reloads on the announcement finds both.
      if (status === 'ready') {
        tellWhatWasSaid(account, meeting)
        documentOf<MeetingNotificationItem[]>(account, '/meeting-notifications', () => []).push({
          id,
          revision: 1,
          kind: 'ready',
          title: meeting.title,
        })
      }
      meeting.status = status
      world.announce(account.user.id, { type: 'recordings', entity: id })
      world.announce(account.user.id, { type: 'meetings', entity: id })
      // With a pace of 0 no timer is set and the whole loop finishes before the caller goes on.
      // `unref` keeps a waiting step from holding the process open.
      if (seconds * botPace > 0)
        await new Promise((resolve) => setTimeout(resolve, seconds * botPace * 1000).unref())
    }
  }

  /** Nothing here can hear: what this computer recorded is known from the live transcription, the rest is made up. */
  function tellWhatWasSaid(account: Account, meeting: Meeting) {
    if (meeting.source === 'desktop') {
      // `??=` fills only what is missing, so repeated processing keeps existing values. The
      // duration is the end of the last utterance rounded up, such as 61.2 to 62, or 0 when
      // nothing was said.
      meeting.utterances ??= findLiveRecord(account, meeting.id)?.utterances
      const said = meeting.utterances ?? []
      meeting.duration ??= Math.ceil(said.at(-1)?.end ?? 0)
      meeting.notes ??= notesOf(said.map(({ text }) => text))
    } else if (!meeting.utterances) {
      // The notes are read before `Object.assign`, which may overwrite them with the made-up ones.
      const { notes } = meeting
      Object.assign(meeting, makeJoinedMeeting(nameOf(account)))
      // What the user wrote meanwhile stays.
      if (notes) meeting.notes = `${notes}\n\n${meeting.notes}`
    }
  }

  routes.post('/recordings', async (request) => {
    const { account } = request.var
    const body = await readBody(request)
    const id = requireId(body.id, 'id')
    // A repeated request with the same id gets the stored meeting back and starts no second run of
    // `work`, so a client can retry after a lost answer.
    const known = meetingsOf(account).find((meeting) => meeting.id === id)
    if (known) return request.json(known)
    const source = requireText(body.source, 'source', 40)
    const isJoined = source !== 'desktop'
    const meeting: Meeting = {
      id,
      title: requireText(body.title, 'title', 240),
      source,
      started_at: typeof body.started_at === 'string' ? body.started_at : new Date(now()).toISOString(),
      status: isJoined ? 'scheduled' : 'uploading',
    }
    // The meeting has to be in the list before `work` is called, since `work` finds it there by id
    // and would otherwise stop at its first step.
    meetingsOf(account).unshift(meeting)
    if (isJoined) void work(account, id, [...joining, ...processing])
    else world.announce(account.user.id, { type: 'recordings', entity: id })
    return request.json(meeting)
  })

  routes.post('/recordings/:id/manifest', async (request) => {
    const { account } = request.var
    const { id } = requireUploading(account, request.req.param('id'))
    const { tracks } = await readBody(request)
    if (typeof tracks !== 'object' || tracks === null) refuse(422, 'tracks must name each track’s size.')
    const known = mediaOf(account).get(id)
    // The manifest may be sent again to resume an upload. A track of unchanged size keeps the
    // parts it has; one that goes from 500 to 600 starts with none, and a track no longer named is
    // dropped, because the whole map is replaced.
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
    // Without a manifest there is no map for this id, so the request is refused here as well.
    if (typeof track !== 'string' || !mediaOf(account).get(id)?.has(track) || !Number.isInteger(part))
      refuse(422, 'The recording has no such track.')
    const path = signedMediaPath(account, id, track, Number(part))
    // The client is to send these along with the part. In HTTP, `If-None-Match: *` asks that the
    // write happen only if nothing is stored at that address yet.
    const headers = { 'Content-Type': 'application/octet-stream', 'If-None-Match': '*' }
    return request.json({ url: new URL(path, addresses.apiUrl).href, headers })
  })

  routes.post('/recordings/:id/finalize', (request) => {
    const { account } = request.var
    const { id } = requireUploading(account, request.req.param('id'))
    const tracks = [...(mediaOf(account).get(id)?.values() ?? [])]
    // `every` is true for an empty list, so the length check is what refuses a recording that
    // never announced a track.
    if (tracks.length === 0 || !tracks.every(isWhole)) refuse(409, 'Parts of this recording are missing.')
    // `work` sets `queued` before its first wait, so a second finalize already meets the 409 of
    // `requireUploading`.
    void work(account, id, processing)
    return request.json({})
  })

  const mediaAddress = (account: Account, id: string, track: string) =>
    new URL(signedMediaPath(account, id, track), addresses.apiUrl).href

  routes.get('/recordings/:id/playback', (request) => {
    const { account } = request.var
    const { id, status, started_at = '' } = requireMeeting(account, request.req.param('id'))
    const tracks = mediaOf(account).get(id)
    if (!tracks || status === 'uploading') refuse(404, 'This meeting has no recording.')
    const address = (track: string) => mediaAddress(account, id, track)
    // Spreading `false` adds nothing, so a track that was not recorded has no key in the answer.
    // The addresses are reported to expire an hour from now, independently of the recording's own
    // date.
    return request.json({
      ...(tracks.has('audio') && { audio: address('audio') }),
      ...(tracks.has('video') && { video: address('video') }),
      expires_at: new Date(Date.parse(started_at) + retention).toISOString(),
      url_expires_at: new Date(now() + 3_600_000).toISOString(),
    })
  })

  routes.get('/recordings/:id/preview', (request) => {
    const { account } = request.var
    const { id } = requireMeeting(account, request.req.param('id'))
    if (!mediaOf(account).get(id)?.has('preview')) refuse(404, 'This meeting has no picture.')
    return request.json({ image: mediaAddress(account, id, 'preview') })
  })

  return routes
}
