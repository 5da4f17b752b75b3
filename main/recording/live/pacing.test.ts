import { expect, test } from 'vitest'
import { createPlayedClock } from '../../played-clock.test-support.ts'
import { choosePacing } from './pacing.ts'

/** What goes out at each look, when there is always more waiting. */
function play(answer: object, looks: number[]) {
  const clock = createPlayedClock()
  const pacing = choosePacing(clock.uptime, answer)
  return looks.map((wait) => {
    clock.pass(wait)
    const bytes = pacing.allowance(1_000_000)
    if (bytes > 0) pacing.sent(bytes)
    return bytes
  })
}

test.for([
  // One that is late makes the next one early, but never two.
  {
    answer: {},
    looks: [0, 20, 30, 70, 30, 50, 500, 0, 49, 1],
    sent: [6400, 0, 6400, 6400, 6400, 6400, 6400, 6400, 0, 6400],
  },
  { answer: { audio_chunk_bytes: 3200 }, looks: [0, 50], sent: [3200, 3200] },
  { answer: { audio_chunk_bytes: '3200', audio_interval_ms: '100' }, looks: [0, 50], sent: [6400, 6400] },
  // As fast as the sound was made, and a tenth of a second ahead.
  {
    answer: { audio_interval_ms: 100 },
    looks: [0, 0, 50, 1, 2_000, 0],
    sent: [3200, 0, 1600, 32, 32_000, 32_000],
  },
])('a relay that says $answer gets $sent bytes', ({ answer, looks, sent }) => {
  expect(play(answer, looks)).toEqual(sent)
})
