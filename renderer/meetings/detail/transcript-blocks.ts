import type { Utterance } from '#common/records/meeting.ts'

/** A passage and its place in the meeting. */
export type Segment = Utterance & { index: number }

/** The passages that hold the text, and those of one speaker that follow each other as one block. */
export function findPassages(utterances: readonly Utterance[], query: string) {
  const wanted = query.toLowerCase()
  const kept = utterances
    .map((utterance, index) => ({ ...utterance, index }))
    .filter(({ speaker, text }) => `${speaker} ${text}`.toLowerCase().includes(wanted))
  const blocks: Segment[][] = []
  for (const segment of kept) {
    const block = blocks.at(-1)
    const last = block?.at(-1)
    if (block && last?.index === segment.index - 1 && last.speaker === segment.speaker) block.push(segment)
    else blocks.push([segment])
  }
  return { count: kept.length, blocks }
}
