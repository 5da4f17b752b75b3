import type { Utterance } from '#common/records/meeting.ts'

/** A passage and its place in the meeting. */
export type Segment = Utterance & { index: number }

/** What was made of a passage before, and the block that it began: who has drawn them needn't do so again. */
const segments = new WeakMap<Utterance, Segment>()
const blocksBySegment = new WeakMap<Segment, readonly Segment[]>()

function segmentOf(utterance: Utterance, index: number) {
  const known = segments.get(utterance)
  if (known?.index === index) return known
  const segment = { ...utterance, index }
  segments.set(utterance, segment)
  return segment
}

function knownBlock(block: readonly Segment[]) {
  const [first] = block
  const known = first && blocksBySegment.get(first)
  if (known?.length === block.length && known.every((segment, place) => segment === block[place]))
    return known
  if (first) blocksBySegment.set(first, block)
  return block
}

/**
 * The passages that hold the text, and those of one speaker that follow each other as one block. `former` is the
 * transcript as it was searched: what was found then stays while somebody corrects it. Nothing joins the block that
 * begins with the passage `apart` to the one before.
 */
export function findPassages(
  utterances: readonly Utterance[],
  query: string,
  former = utterances,
  apart = Number.NaN,
) {
  const wanted = query.toLowerCase()
  const holds = ({ speaker, text }: Utterance) => `${speaker} ${text}`.toLowerCase().includes(wanted)
  function isFound(segment: Segment) {
    if (holds(segment)) return true
    const before = former[segment.index]
    return before !== utterances[segment.index] && before?.start === segment.start && holds(before)
  }
  const segments = utterances.map(segmentOf)
  const kept = wanted ? segments.filter(isFound) : segments
  const blocks: Segment[][] = []
  for (const segment of kept) {
    const block = blocks.at(-1)
    const last = block?.at(-1)
    const goesOn = last?.index === segment.index - 1 && last.speaker === segment.speaker
    if (block && goesOn && segment.index !== apart) block.push(segment)
    else blocks.push([segment])
  }
  return { count: kept.length, blocks: blocks.map(knownBlock) }
}

type Block = readonly Segment[]
/** Each block stands on the page under a number, mostly that of its first passage. The numbers ascend. */
type NumberedBlocks = { blocks: readonly Block[]; numberOf: (block: Block) => number }

const firstOf = ([first]: Block) => first?.index ?? 0
export const noBlocks: NumberedBlocks = { blocks: [], numberOf: firstOf }

/** When passages are grouped anew, the block around the one in which somebody writes keeps its number. */
export function regroup(former: NumberedBlocks, blocks: readonly Block[], written: number): NumberedBlocks {
  const isWritten = (block: Block) => block.some(({ index }) => index === written)
  const before = former.blocks.find(isWritten)
  const now = blocks.find(isWritten)
  if (!before || !now || firstOf(before) === firstOf(now)) return { ...former, blocks }
  const kept = former.numberOf(before)
  const start = firstOf(now)
  return {
    blocks,
    numberOf(block) {
      const first = firstOf(block)
      // Whatever would come upon it, or to its other side, stands close beside it.
      const beside = kept + (first - start) / 1e6
      if (first === start) return kept
      return first < start ? Math.min(first, beside) : Math.max(first, beside)
    },
  }
}
