/*
 * Drives one recorder through forty pretended seconds: the loop moves a clock that
 * `performance.now` reads, delivers pieces from the newest fake recorder and calls `check` once a
 * second.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { TrackRecorder } from './track-recorder.ts'

test('a picture comes, too, where each recorder takes eight seconds to begin; one that falls silent is replaced after five', () => {
  let second = 0
  vi.spyOn(performance, 'now').mockImplementation(() => second * 1_000)
  const begun: number[] = []
  let recorder = new EventTarget()
  class SlowRecorder extends EventTarget {
    state = 'recording'
    start() {
      begun.push(second)
      recorder = this
    }
    stop() {}
  }
  vi.stubGlobal('MediaRecorder', SlowRecorder)
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
  const deliver = vi.fn()
  const stream = new MediaStream()
  const track = new TrackRecorder({ track: 'video', stream, options: {}, elapsed: () => second, deliver })
  for (; second < 40; second += 1) {
    const isSilent = second > 20 || second - (begun.at(-1) ?? 0) < 8
    if (!isSilent) recorder.dispatchEvent(new BlobEvent('dataavailable', { data: new Blob(['piece']) }))
    track.check()
  }
  expect(deliver).toHaveBeenCalled()
  // Silence from 0 exceeds five seconds at 6, and the patience doubles to ten. The piece at 14
  // sets it back to five; the last, at 20, leads to 26. Nothing follows, so ten seconds run out at
  // 37.
  expect(begun).toEqual([0, 6, 26, 37])
})
