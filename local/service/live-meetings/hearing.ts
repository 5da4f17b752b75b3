/** Positions and lengths are in samples, 16,000 of them a second. */
export type Stretch = { start: number; end: number }

const frame = 320
/** Of the mean of a frame: far above the noise of a quiet room, far below speech. */
const loudness = 200
/** The sound of pretended recordings pauses for 0.8 seconds in each one. */
const longestPause = 0.9 * 16_000
/** About what a sentence takes. */
const longestStretch = 6 * 16_000
/** A door, a key, a cough. */
const shortest = 0.2 * 16_000

type Options = {
  /** Where the sound that follows begins. */
  from: number
  /** Somebody is speaking, and has been for a while. */
  onVoice: (stretch: Stretch) => void
  onPause: (stretch: Stretch) => void
}

/** Finds out when somebody speaks. What is said stays unknown. */
export function createHearing({ from, onVoice, onPause }: Options) {
  let rest: Buffer = Buffer.alloc(0)
  let position = from
  let current: Stretch | undefined

  function endStretch() {
    if (current && current.end - current.start >= shortest) onPause(current)
    current = undefined
  }

  function takeFrame(bytes: Buffer, offset: number) {
    let sum = 0
    for (let sample = 0; sample < frame; sample++) sum += Math.abs(bytes.readInt16LE(offset + 2 * sample))
    position += frame
    if (sum / frame >= loudness) {
      current ??= { start: position - frame, end: position }
      current.end = position
    }
    if (!current) return
    if (position - current.end >= longestPause || position - current.start >= longestStretch) endStretch()
  }

  return {
    hear(sound: Uint8Array) {
      const bytes = Buffer.concat([rest, sound])
      let offset = 0
      for (; offset + 2 * frame <= bytes.length; offset += 2 * frame) takeFrame(bytes, offset)
      rest = bytes.subarray(offset)
      if (current && current.end - current.start >= shortest) onVoice(current)
    },
    endStretch,
    /** All sound so far. */
    position: () => position + rest.length / 2,
    /** Whoever goes on later must hear again from here, or lose what was being said. */
    resumeFrom: () => current?.start ?? position,
  }
}
