/*
 * Changes the names of speakers and attendees directly in a meeting, and can take such a change
 * back. `editSpeakers` copies the names before and after the edit and keeps both copies under a
 * random token. `undoSpeakerEdit` compares them with the present names, so that later corrections
 * survive. The copies are held in this module's memory: a token works once and is lost when the
 * process ends.
 */
import { randomUUID } from 'node:crypto'
import type { Meeting } from '#common/records/meeting.ts'
import { refuse, refuseStaleEdit, requireText } from './requests.ts'

/**
 * The fields that an edit may touch. A further one would have to be added here, in `namesOf` and
 * in the undo, or it could not be restored.
 */
type Names = Pick<Meeting, 'utterances' | 'participants' | 'added_attendees' | 'anonymous_speakers'>

const unknownSpeaker = 'Unknown speaker'

/** What each token's edit found and left, in the meeting it was given for. */
const undoable = new Map<string, { meeting: string; before: Names; after: Names }>()

/** Renames or removes an attendee, or gives one segment another speaker; returns the token that undoes it. */
export function editSpeakers(meeting: Meeting, edit: Record<string, unknown>) {
  const before = namesOf(meeting)
  const names = Array.isArray(edit.names) ? edit.names : []

  // A numeric `index` changes that one segment; otherwise the names listed in `names` are changed
  // throughout the meeting.
  if (typeof edit.index === 'number') {
    const segment = meeting.utterances?.[edit.index]
    if (!segment) refuse(422, 'The transcript has no such segment.')
    // Must run before the speaker is overwritten. A missing `expected_speaker` compares as an
    // empty text, so it is refused for a segment that has a speaker.
    refuseStaleEdit(segment, { speaker: edit.expected_speaker })
    segment.speaker = requireText(edit.name, 'name', 200)
  } else {
    // No name means removal: the lists drop the person, while their segments stay and go to
    // "Unknown speaker".
    const replacement = edit.name === undefined ? undefined : requireText(edit.name, 'name', 200)
    const change = (name: string) => (names.includes(name) ? replacement : name)
    const changeAll = (list?: string[]) => list?.map(change).filter((name) => name !== undefined)
    meeting.participants = changeAll(meeting.participants)
    meeting.added_attendees = changeAll(meeting.added_attendees)
    for (const segment of meeting.utterances ?? [])
      segment.speaker = change(segment.speaker) ?? unknownSpeaker
    meeting.anonymous_speakers = [...new Set([...(before.anonymous_speakers ?? []), unknownSpeaker])]
  }

  const token = randomUUID()
  undoable.set(token, { meeting: meeting.id, before, after: namesOf(meeting) })
  return token
}

export function undoSpeakerEdit(meeting: Meeting, token: unknown) {
  const edit = undoable.get(String(token))
  // An unknown or used token leaves `edit` undefined, which fails this comparison just as a token
  // of another meeting does.
  if (edit?.meeting !== meeting.id) refuse(409, 'This can no longer be undone.')
  const { before, after } = edit
  // What has been corrected since stays.
  for (const [index, segment] of (meeting.utterances ?? []).entries()) {
    // Segments are matched by position, and a speaker is put back only where the name is still the
    // one that the edit left.
    const speaker = before.utterances?.[index]?.speaker
    if (speaker !== undefined && segment.speaker === after.utterances?.[index]?.speaker)
      segment.speaker = speaker
  }
  for (const list of ['participants', 'added_attendees', 'anonymous_speakers'] as const)
    meeting[list] = withoutEdit(meeting[list], before[list], after[list])
  undoable.delete(String(token))
}

/**
 * Deep copies, because the edit changes the segments in place and would otherwise change the
 * stored `before` too.
 */
function namesOf({ utterances, participants, added_attendees, anonymous_speakers }: Meeting): Names {
  return structuredClone({ utterances, participants, added_attendees, anonymous_speakers })
}

/**
 * An untouched list returns to its old state, order included. Otherwise only the edit's own
 * difference is reversed: with before [Ann, Bob], after [Ann, Rob] and now [Ann, Rob, Cy], Rob
 * goes, Cy stays and Bob is appended, giving [Ann, Cy, Bob].
 */
function withoutEdit(now: string[] | undefined, before: string[] | undefined, after: string[] = []) {
  if (!now || now.join('\n') === after.join('\n')) return before
  const came = after.filter((name) => !before?.includes(name))
  const left = (before ?? []).filter((name) => !after.includes(name))
  return [...now.filter((name) => !came.includes(name)), ...left]
}
