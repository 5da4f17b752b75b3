import type { Meeting } from '#common/records/meeting.ts'

/** Who took part, each name once. */
export function people({ utterances, participants, added_attendees, anonymous_speakers }: Meeting) {
  const present = utterances?.map(({ speaker }) => speaker) ?? participants ?? []
  const names = new Set([...present, ...(added_attendees ?? [])])
  return [...names].filter((name) => !anonymous_speakers?.includes(name))
}

/** A meeting's length in seconds. */
export const duration = ({ duration, utterances }: Meeting) =>
  duration || Math.max(0, ...(utterances ?? []).map(({ end }) => end))

/** The meeting with another text in its transcript, as long as that still says `expected`. */
export function patchTranscript(
  meeting: Meeting,
  index: number | undefined,
  text: string,
  expected: string,
): Meeting {
  if (index === undefined)
    return (meeting.transcript ?? '') === expected ? { ...meeting, transcript: text } : meeting
  const { utterances } = meeting
  const segment = utterances?.[index]
  if (!utterances || segment?.text !== expected) return meeting
  return { ...meeting, utterances: utterances.with(index, { ...segment, text }) }
}
