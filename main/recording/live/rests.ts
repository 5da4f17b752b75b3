import { bytesPerSecond } from './audio-journal.ts'

/** What is heard before a rest ends, so that the first word is whole. */
const lead = 2 * bytesPerSecond

type Span = { from: number; to: number }

/**
 * The stretches of a recording in which nobody speaks to the meeting: it was paused, or quiet. All positions are in
 * bytes of the audio journal.
 */
export function createRests() {
  /** In their order. Only the last one may still go on. */
  const rests: { from: number; to?: number }[] = []
  const last = () => rests.at(-1)
  const isResting = () => last() !== undefined && last()?.to === undefined

  return {
    isResting,
    begin(from: number) {
      if (!isResting()) rests.push({ from })
    },
    end(to: number) {
      const rest = last()
      if (!rest || rest.to !== undefined) return
      const end = Math.max(rest.from, to - lead)
      if (end > rest.from) rest.to = end
      else rests.pop()
    },
    /** What is to be heard next from `position` on. Undefined in a rest that goes on. */
    next(position: number, length: number): Span | undefined {
      let from = position
      for (const rest of rests) {
        if (from < rest.from) return { from, to: rest.from }
        if (rest.to === undefined) return undefined
        from = Math.max(from, rest.to)
      }
      return { from, to: length }
    },
  }
}
