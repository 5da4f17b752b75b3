/*
 * Runs one live meeting from end to end against a local service, over real sockets and in real
 * time, which is why it polls for each state instead of moving a clock. Sound becomes a
 * transcript, the relay is cut and found again, and a question is answered before the meeting
 * finishes.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startLocalService } from '#local/service/service.ts'
import { createLiveMeeting } from './create-live-meeting.ts'
import { recording, sound } from './played-live-meeting.test-support.ts'

test('a meeting is transcribed and asked about over real connections', async () => {
  const service = await startLocalService({ port: 0, botPace: 0, print() {} })
  onTestFinished(() => service.close())
  const directory = await mkdtemp(join(tmpdir(), 'live-'))
  onTestFinished(() => rm(directory, { recursive: true, force: true, maxRetries: 5 }))
  const { access_token, user } = service.signIn('mira@example.com')
  const meeting = createLiveMeeting({
    apiUrl: service.apiUrl,
    id: crypto.randomUUID(),
    owner: user.id,
    credentials: async () => access_token,
    changed() {},
    directory,
  })
  // These hooks run in reverse order, so the meeting is disposed before its folder is removed and
  // the service closes.
  onTestFinished(meeting.dispose.bind(meeting))

  meeting.startRecording(recording)
  await expect.poll(() => meeting.state.status).toBe('live')
  for (const isVoice of [true, true, false]) meeting.audio(sound(1_000, isVoice))
  await expect.poll(() => meeting.state.transcript).toContain('the launch?')
  service.disconnectRelay()
  // The break has to be seen first: right after the cut the status may still be live, and the next
  // poll would pass without any reconnection.
  await expect.poll(() => meeting.state.status).toBe('reconnecting')
  await expect.poll(() => meeting.state.status).toBe('live')

  await meeting.question('What about the launch?', crypto.randomUUID())
  await expect.poll(() => meeting.state.replies[0]?.content).toContain('0:00 Speaker 1: Good morning')
  await expect.poll(() => meeting.state.working).toBe(false)
  await meeting.finish()
  expect(meeting.state.status).toBe('complete')
})
