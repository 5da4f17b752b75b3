/*
 * Feeds made-up frames to the source notes and checks the hints, the bytes on disk and the stamped
 * text built from hints. A fake detector decides by the first byte of a frame, so the tests choose
 * frame by frame who is heard.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { openLiveAudioSources } from './live-audio-sources.ts'
import { sourceStampedText } from './source-stamped-text.ts'
import { type CreateVoiceDetector, frameBytes } from './voice-detector.ts'

let directory: string
beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'sources-'))
  return () => rm(directory, { recursive: true, force: true, maxRetries: 5 })
})

/** Sound of ones is voice, of twos can't be told. */
const createDetector: CreateVoiceDetector = async () => ({
  hear: ([sample]) => (sample === 1 ? 'voice' : sample === 2 ? 'unclear' : 'silence'),
  destroy() {},
})

/**
 * The length stands for the sound already in the journal when the notes are opened.
 */
async function open(length = 0) {
  const sources = await openLiveAudioSources(directory, () => length, createDetector)
  onTestFinished(() => sources.destroy())
  return sources
}

/**
 * One value per frame, repeated over all its bytes: frames(1, 0) is a frame of voice and then one
 * of silence.
 */
const frames = (...values: number[]) =>
  new Uint8Array(values.length * frameBytes).map((_, byte) => values[Math.floor(byte / frameBytes)] ?? 0)

// One side alone needs three frames of voice, so two give unknown. For mixed, one frame on each
// side is enough, and a single unclear frame spoils the span.
test.for([
  { who: 'mic', mic: [1, 1, 1], computer: [0, 0, 0] },
  { who: 'computer', mic: [0, 0, 0], computer: [1, 1, 1] },
  { who: 'mixed', mic: [1, 0, 0], computer: [0, 0, 1] },
  { who: 'unknown', mic: [1, 1, 0], computer: [0, 0, 0] },
  { who: 'unknown', mic: [1, 1, 1], computer: [0, 2, 0] },
])('words come from $who: $mic and $computer', async ({ who, mic, computer }) => {
  const sources = await open()
  sources.process(3 * frameBytes, { mic: frames(...mic), computer: frames(...computer) })
  expect(sources.hint(0, 0.06)).toBe(who)
  // 0.059 seconds are 2.95 frames, fewer than the three a hint needs.
  expect(sources.hint(0, 0.059)).toBe('unknown')
  // 0.061 seconds reach into a fourth frame, which has not been heard yet.
  expect(sources.hint(0, 0.061)).toBe('unknown')
})

test('pieces of any length keep to the journal’s frames, and those without both sources are unknown', async () => {
  await writeFile(join(directory, 'live-sources.bin'), Buffer.from([5, 5, 5]))
  // One whole frame and 360 bytes of the next.
  const sources = await open(1_000)
  const voice = frames(1, 1, 1, 1, 1)
  const piece = (bytes: number) => ({ mic: voice.subarray(0, bytes), computer: new Uint8Array(bytes) })
  // These 280 bytes complete the frame begun before opening. Its start was never heard, so its
  // mark is 0.
  sources.process(280, piece(280))
  // 641 bytes fill one frame and leave a byte over, which the 639 complete to the next. Each mark
  // is 5: classified (4) plus microphone voice (1).
  for (const bytes of [641, 639, 640]) sources.process(bytes, piece(bytes))
  // The sources are two bytes shorter than the journal's sound, so this frame is marked 0.
  sources.process(640, piece(638))
  // Marks are written once 50 are waiting, so these frames bring the earlier ones to the disk
  // before the file is read.
  for (let frame = 0; frame < 50; frame++) sources.process(640, piece(640))
  const file = await readFile(join(directory, 'live-sources.bin'))
  expect([...file.subarray(0, 8)]).toEqual([5, 0, 5, 5, 5, 0, 5, 5])
})

test('a turn is stamped line by line, unless a part of it is missing', () => {
  const segment = { speaker: 'Ada', text: 'Hello', start: 1, end: 2.5 }
  const resumed = { ...segment, resumed: true, start: 61.005 }
  expect(sourceStampedText('Hello', [segment, resumed], () => 'mic')).toBe(
    [
      '[1.00s | source_hint=mic] Ada: Hello',
      '[Live transcription resumed — speaker labels reset]',
      '[61.01s | source_hint=mic] Ada: Hello',
    ].join('\n'),
  )
  // Missing segments, none at all, one without a speaker, and 1,001 of them each give one unknown
  // hint for the whole text.
  for (const segments of [undefined, [], [{ ...segment, speaker: undefined }], Array(1_001).fill(segment)])
    expect(sourceStampedText('Hello', segments, () => 'mic')).toBe('[source_hint=unknown]\nHello')
})
