/**
 * Sound whose every second names itself, and the reader that finds the names again after any encoding. A second begins
 * with a chord of 200 ms: four tones, each one hexadecimal digit of the second's number. The computer's sound and the
 * microphone use different bands, so both can be read from one mix.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'

export type Track = 'system' | 'microphone'
/** `at` is where the second begins in the sound that was read, in seconds. */
type Mark = { second: number; at: number }

export const sampleRate = 16_000

const chord = 0.2
/** In seconds: all tones have whole periods in it, so that none leaks into another. */
const look = 0.1
const places = [0, 1, 2, 3]
const digits = Array.from({ length: 16 }, (_, digit) => digit)

const toneOf = (track: Track, place: number, digit: number) =>
  600 + (track === 'microphone' ? 3200 : 0) + 800 * place + 50 * digit
const tonesOf = (track: Track, second: number) =>
  places.map((place) => toneOf(track, place, (second >> (4 * place)) & 15))

/** One second of samples, with 16 bits each. */
export function markedSecond(second: number, track: Track) {
  const samples = new Int16Array(sampleRate)
  const length = chord * sampleRate
  const tones = tonesOf(track, second)
  for (let i = 0; i < length; i += 1) {
    const fade = Math.min(1, i / sampleRate / 0.005, (length - i) / sampleRate / 0.005)
    const sum = tones.reduce((total, hertz) => total + Math.sin((2 * Math.PI * hertz * i) / sampleRate), 0)
    samples[i] = 3000 * fade * sum
  }
  return samples
}

/** Writes marked sound in the format that the file's name says. */
export async function writeMarks(
  file: string,
  seconds: number,
  track: Track,
  { ffmpeg, options = [] }: { ffmpeg: string; options?: string[] },
) {
  const raw = ['-f', 's16le', '-ar', `${sampleRate}`, '-ac', '1', '-i', 'pipe:0']
  const encoder = spawn(ffmpeg, ['-y', '-v', 'error', ...raw, ...options, file], {
    stdio: ['pipe', 'inherit', 'inherit'],
  })
  const closed = once(encoder, 'close')
  for (let second = 0; second < seconds; second += 1) {
    const { buffer } = markedSecond(second, track)
    if (!encoder.stdin.write(new Uint8Array(buffer))) await once(encoder.stdin, 'drain')
  }
  encoder.stdin.end()
  const [code] = await closed
  if (code) throw new Error(`The encoder ended with ${code}`)
}

/** How strong one tone is in a stretch of sound. */
function strengthOf(samples: Int16Array, from: number, length: number, hertz: number) {
  const turn = 2 * Math.cos((2 * Math.PI * hertz) / sampleRate)
  let last = 0
  let beforeLast = 0
  for (let i = from; i < from + length; i += 1) {
    const next = (samples[i] ?? 0) + turn * last - beforeLast
    beforeLast = last
    last = next
  }
  return Math.sqrt(Math.max(0, last * last + beforeLast * beforeLast - turn * last * beforeLast)) / length
}

/** The second that a stretch of sound names, if it names one. */
function nameAt(samples: Int16Array, from: number, track: Track) {
  const length = look * sampleRate
  if (!samples.subarray(from, from + length).some((value) => Math.abs(value) > 200)) return undefined
  let second = 0
  for (const place of places) {
    const found = digits.map((digit) => strengthOf(samples, from, length, toneOf(track, place, digit)))
    const best = Math.max(...found)
    const digit = found.indexOf(best)
    if (best < 50 || found.some((other, i) => i !== digit && other > best / 3)) return undefined
    second += digit << (4 * place)
  }
  return second
}

/** Every mark of a track in samples of 16 kHz. One whose chord was cut doesn't count: sound is missing there. */
function findMarks(samples: Int16Array, track: Track) {
  const marks: Mark[] = []
  const step = sampleRate / 20
  const length = chord * sampleRate
  for (let from = 0; from + look * sampleRate <= samples.length; from += step) {
    const second = nameAt(samples, from, track)
    if (second === undefined) continue
    const tones = tonesOf(track, second)
    const loudness = (start: number, span: number) =>
      tones.reduce((sum, hertz) => sum + strengthOf(samples, start, span, hertz), 0)
    // The chord fills a window of its own length best where it begins.
    const loudest = (first: number, last: number, hop: number) => {
      let at = from
      let most = 0
      for (let start = Math.max(0, first); start <= last && start + length <= samples.length; start += hop) {
        const sum = loudness(start, length)
        if (sum > most) {
          most = sum
          at = start
        }
      }
      return at
    }
    const near = loudest(from - length, from + 2 * step, sampleRate / 50)
    const at = loudest(near - sampleRate / 50, near + sampleRate / 50, sampleRate / 500)
    const fifths = [0, 1, 2, 3, 4].map((part) =>
      at + length > samples.length ? 0 : loudness(at + (part * length) / 5, length / 5),
    )
    if (Math.min(...fifths) > 0.5 * Math.max(...fifths)) marks.push({ second, at: at / sampleRate })
    from = at + length
  }
  return marks
}

/** The marks of a track in any file with sound. */
export async function readMarks(file: string, track: Track, { ffmpeg }: { ffmpeg: string }) {
  const raw = ['-f', 's16le', '-ac', '1', '-ar', `${sampleRate}`, 'pipe:1']
  const decoder = spawn(ffmpeg, ['-v', 'error', '-i', file, ...raw], { stdio: ['ignore', 'pipe', 'inherit'] })
  const bytes = Buffer.concat(await decoder.stdout.toArray())
  return findMarks(new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length >> 1), track)
}

/** What is wrong with sound that should hold each second from `first` to `last`, once and in its place. */
export function faultsOf(marks: readonly Mark[], first: number, last: number, slack = 0.01) {
  const seen = marks.map(({ second }) => second)
  const shift = marks[0] ? marks[0].at - marks[0].second : 0
  const all = Array.from({ length: last - first + 1 }, (_, i) => first + i)
  return {
    missing: all.filter((second) => !seen.includes(second)),
    doubled: seen.filter((second, i) => seen.indexOf(second) !== i),
    moved: marks.filter(({ second, at }) => Math.abs(at - second - shift) > slack),
  }
}

export const whole = { missing: [], doubled: [], moved: [] }
