import { expect, test } from 'vitest'
import { playLiveMeetings, recording } from './played-live-meeting.test-support.ts'

/** Two of every three seconds. */
const spoken = (seconds: number) =>
  Array.from({ length: Math.ceil(seconds / 3) }, (_, n) => [3 * n, Math.min(3 * n + 2, seconds)])

test('transcribes every second, although the service hangs and its answers get lost', async () => {
  const { create, play, lose, line, utterances, settle } = await playLiveMeetings()
  lose('/recordings/live-capability', 'request')
  lose('/recordings', 'answer')
  const meeting = create()
  meeting.startRecording(recording)
  await settle()
  await play(21, meeting)
  expect(meeting.state.error).toContain('Retrying in 1 second.')
  await play(21, meeting)
  expect(meeting.state.error).toContain('Retrying in 2 seconds.')
  line.isMute = true
  await play(12, meeting)
  line.isMute = false
  await play(30, meeting)
  expect(meeting.state).toMatchObject({ status: 'live', botName: 'Tandelo', error: '' })
  const finished = meeting.finish()
  await play(10)
  await finished
  expect(meeting.state.status).toBe('complete')
  expect(utterances()).toEqual(spoken(84))
})
