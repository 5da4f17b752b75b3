import { expect, test } from 'vitest'
import { playLiveMeetings, recording, startLive } from './played-live-meeting.test-support.ts'

type Played = Awaited<ReturnType<typeof playLiveMeetings>>

const known = ({ account }: Played) => account.documents.get('/meetings')
const deletions = ({ service }: Played) =>
  service.requests().filter(({ method }) => method === 'DELETE').length

test('a discarded meeting leaves nothing on the service, also when transcription never began', async () => {
  const played = await playLiveMeetings()
  played.line.isDown = true
  const meeting = played.create()
  meeting.startRecording(recording)
  await played.play(30, meeting)
  expect(known(played)).toHaveLength(1)
  await meeting.finish()
  await meeting.cancel()
  expect(known(played)).toEqual([])
})

test('a meeting that is discarded while it is being created is deleted after that', async () => {
  const played = await playLiveMeetings()
  played.lose('/recordings', 'answer')
  const meeting = played.create()
  meeting.startRecording(recording)
  await played.play(1, meeting)
  const canceled = meeting.cancel()
  await played.play(20)
  await canceled
  expect(known(played)).toEqual([])
})

test('what the service does not have needs no deletion', async () => {
  const played = await playLiveMeetings()
  const waiting = played.create()
  waiting.prepareRecording()
  await waiting.cancel()
  expect(deletions(played)).toBe(0)

  const { meeting, ...live } = await startLive()
  live.account.documents.set('/meetings', [])
  await meeting.cancel()
  expect(deletions(live)).toBe(1)
})

test('a deletion that fails says so, but never asks for a sign-in that would bring the meeting back', async () => {
  const { meeting, service } = await startLive()
  service.next('DELETE /meetings/:id', { status: 503, body: { detail: 'Out of order' } })
  const error = await meeting.cancel().catch((error: unknown) => error)
  expect(error).toEqual(new Error('Out of order'))
})
