import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { systemClock } from '#main/clock.ts'
import { createLiveAudio } from '#main/recording/live/live-audio.ts'
import { createVoiceDetector, frameBytes } from '#main/recording/live/voice-detector.ts'
import type { Figure } from './compare.ts'

const hour = 3_600 * 32_000
/** A tenth of a second, as engines deliver it. */
const piece = 3_200
const rounds = 3

/** Processor time that an hour of live sound takes, beside that of the three voice detectors it needs. */
export async function measureLiveSound(): Promise<Figure> {
  const sound = speech()
  let program = Number.POSITIVE_INFINITY
  let yardstick = Number.POSITIVE_INFINITY
  for (let round = 0; round < rounds; round++) {
    yardstick = Math.min(yardstick, await detectVoices(sound))
    program = Math.min(program, await keepLiveSound(sound))
  }
  return { program, yardstick, unit: 'ms' }
}

async function detectVoices(sound: Uint8Array) {
  const modes = ['normal', 'aggressive', 'aggressive'] as const
  const detectors = await Promise.all(modes.map(createVoiceDetector))
  const time = timeProcessor(() =>
    cut(sound, frameBytes, (frame) => {
      for (const detector of detectors) detector.hear(frame)
    }),
  )
  for (const detector of detectors) detector.destroy()
  return time
}

async function keepLiveSound(sound: Uint8Array) {
  const directory = await mkdtemp(join(tmpdir(), 'live-sound-'))
  let detectors = 0
  const audio = createLiveAudio({
    directory,
    clock: systemClock,
    async createDetector(mode) {
      const detector = await createVoiceDetector(mode)
      detectors += 1
      return detector
    },
    onFailure(error) {
      throw error
    },
  })
  try {
    audio.open()
    await audio.listen()
    // The two for the sources come by themselves.
    while (detectors < 3) await nextTurn()
    await nextTurn()
    return timeProcessor(() => cut(sound, piece, (pcm) => audio.take(pcm, { mic: pcm, computer: pcm })))
  } finally {
    audio.close()
    await rm(directory, { recursive: true, force: true })
  }
}

/** Half a minute of hum that swells and pauses like speech, over a little noise. */
function speech() {
  const samples = new Int16Array(30 * 16_000).map((_, n) => {
    const volume = Math.floor(n / 16_000) % 3 < 2 ? 6_000 : 40
    return volume * Math.sin(n / 20 + 3 * Math.sin(n / 1_000)) + 60 * Math.random()
  })
  return new Uint8Array(samples.buffer)
}

/** An hour of the sound, over and over, in pieces of one size. */
function cut(sound: Uint8Array, size: number, take: (piece: Uint8Array) => void) {
  for (let position = 0; position < hour; position += size) {
    const from = position % (sound.byteLength - size)
    take(sound.subarray(from, from + size))
  }
}

function timeProcessor(work: () => void) {
  const before = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1_000
}
