/*
 * Answers a question by matching its words against the transcript turns that the live record holds
 * for this bot, then says up to three lines of them.
 */
import type { Work } from '../runtime/work.ts'
import { findLiveRecord } from './live-record.ts'
import { readableLine } from './transcript-snapshot.ts'

const mostQuoted = 3

/** Quotes what was said about the question's words, or else what was said last. */
export async function answerAboutMeeting(
  { account, bot, use, say }: Work,
  recording: string,
  question: string,
) {
  await use('Reading the transcript so far')
  const turns = Object.values(findLiveRecord(account, recording)?.read[bot] ?? {})
  const lines = turns
    .flatMap((turn) => turn.split('\n'))
    .filter(Boolean)
    .map(readableLine)
    .filter(Boolean)
  if (lines.length === 0) return say('Nobody has said anything yet that I could go by.')
  // Only runs of five or more letters count: "Who moves the launch?" looks for "moves" and
  // "launch". If there are none, no line fits and the latest lines are quoted.
  const words = question.toLowerCase().match(/\p{L}{5,}/gu) ?? []
  const fitting = lines.filter((line) => words.some((word) => line.toLowerCase().includes(word)))
  const quoted = (fitting.length > 0 ? fitting : lines).slice(-mostQuoted)
  const opening = fitting.length > 0 ? 'This was said about it:' : 'The last thing I heard:'
  return say([opening, '', ...quoted.map((line) => `- ${line}`)].join('\n'))
}
