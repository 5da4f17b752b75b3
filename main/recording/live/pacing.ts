import { bytesPerSecond } from './audio-journal.ts'

const bytesPerMillisecond = bytesPerSecond / 1_000
const interval = 50
const headStart = 100 * bytesPerMillisecond

/** How much sound the relay takes when. It chooses between two ways each time it is ready. */
export type Pacing = {
  /** How many of the waiting bytes may go now. */
  allowance: (waiting: number) => number
  sent: (bytes: number) => void
}

/** A chunk every 50 milliseconds. One that is late makes the next one early by one interval at most. */
function fixedChunks(now: () => number, chunk: number): Pacing {
  let next = 0
  return {
    allowance: (waiting) => (now() >= next ? Math.min(chunk, waiting) : 0),
    sent() {
      next = Math.max(next || now(), now() - interval) + interval
    },
  }
}

/** Never faster than the sound was made, but for a tenth of a second. */
function realTime(now: () => number): Pacing {
  let start: number | undefined
  let total = 0
  return {
    allowance(waiting) {
      start ??= now()
      const samples = Math.floor((bytesPerMillisecond / 2) * (now() - start))
      return Math.max(0, Math.min(bytesPerSecond, waiting, headStart + 2 * samples - total))
    },
    sent(bytes) {
      total += bytes
    },
  }
}

export function choosePacing(
  now: () => number,
  { audio_chunk_bytes, audio_interval_ms }: { audio_chunk_bytes?: unknown; audio_interval_ms?: unknown },
) {
  return audio_interval_ms === 100
    ? realTime(now)
    : fixedChunks(now, audio_chunk_bytes === 3200 ? 3200 : 6400)
}
