/*
 * Discards one meeting whose creation was never answered and one that never started, and counts
 * requests to show that neither sends more afterwards.
 */
import { expect, test } from 'vitest'
import { playLiveMeetings, recording } from './played-live-meeting.test-support.ts'

test('a discarded meeting is silent at once, and its deletion waits until it can’t become known any more', async () => {
  const played = await playLiveMeetings()
  played.lose('/recordings', 'answer')
  const meeting = played.create()
  meeting.startRecording(recording)
  await played.play(1, meeting)
  let isSilent = false
  const canceled = meeting.cancel().then(() => {
    isSilent = true
  })
  // The service may have made the meeting although its answer was lost, so five seconds later
  // cancel is still pending.
  await played.play(5)
  expect(isSilent).toBe(false)
  await played.play(20)
  await canceled
  const sent = played.service.requests().length
  await played.play(60)
  expect(played.service.requests()).toHaveLength(sent)

  const waiting = played.create()
  waiting.prepareRecording()
  // Nothing was asked of the service yet, so this settles without time being played.
  await waiting.cancel()
  expect(played.service.requests()).toHaveLength(sent)
})
