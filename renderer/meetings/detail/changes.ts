import { statusOf } from '#common/answer-error.ts'
import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { requestPath } from '#common/request-path.ts'
import type { App } from '#renderer/app/app.ts'
import { library } from '#renderer/data/library.ts'
import { keepLibrary, peekLibrary, refreshLibrary, updateLibrary } from '#renderer/data/library-cache.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { isSentAgain } from '#renderer/kit/editors/inline-drafts.ts'
import { mergeText } from '#renderer/kit/editors/merge-text.ts'
import { createSharedTexts } from '#renderer/kit/editors/shared-texts.ts'
import { patchTranscript, people } from '../rules/meeting-facts.ts'
import { showUndoToast } from '../undo-toast.ts'
import { draftKey } from './draft-key.ts'

type SpeakerEdit =
  | { operation: 'rename'; names: string[]; name: string; person_id?: string }
  | { operation: 'remove'; names: string[] }
  | { operation: 'assign'; index: number; expected_speaker: string; name: string; person_id?: string }

/** Its place in the transcript, and the second at which it begins. */
type Passage = { index: number; start: number }

type TextField = 'title' | 'notes' | 'transcript'
type Answer = Meeting & { undo_token?: string }

/**
 * Every change of a meeting goes to the service through here: those of one meeting one after another, in the order in
 * which they were made.
 */
export function createMeetingChanges(app: App) {
  const { api, signal } = app.account
  /** The last change of each meeting that is still under way. */
  const writes = new Map<string, Promise<unknown>>()
  const texts = createSharedTexts()
  /** What attendees are called by their former names: somebody may still see those while the change is under way. */
  const renamed = new Map<string, string>()

  function enqueue<Result>(id: string, work: () => Promise<Result>) {
    const before = writes.get(id) ?? Promise.resolve()
    const write = before.then(work, work)
    const settled = write.catch(() => {}).finally(() => writes.get(id) === settled && writes.delete(id))
    writes.set(id, settled)
    return write
  }

  // Whatever is changed next waits for this, the meeting's removal as well.
  const send = (id: string, body: object) =>
    api<Answer | null>(requestPath('meetings', id), 'PATCH', body, { timeoutMs: timeLimits.setting })

  /** The service answers with the meeting, except after a change of its transcript. */
  async function patch(id: string, body: object) {
    const answer = await send(id, body)
    if (answer?.id !== id) throw new Error(t('Something went wrong. Please try again.'))
    return answer
  }
  const read = (id: string) => api<Meeting>(requestPath('meetings', id))

  /** Shows what the service now has, wherever the meeting and its actions are listed. */
  function accept({ undo_token: _, ...meeting }: Answer) {
    if (signal.aborted) return
    // Also when nobody has opened it yet: text that a former page left is saved before that.
    keepLibrary(library.meeting(meeting.id), meeting)
    const isListed = peekLibrary(library.meetings) !== undefined
    updateLibrary(library.meetings, (rows: Meeting[]) =>
      rows.map((row) => (row.id === meeting.id ? { ...row, ...meeting } : row)),
    )
    // The list that this device had kept doesn't know the change, and has just gone: nobody could open one offline.
    if (!isListed) void refreshLibrary(library.meetings)
    const actions = new Map(meeting.action_items?.map((action) => [action.id, action]))
    updateLibrary(library.actions, (rows: ActionItem[]) =>
      rows.map((row) =>
        row.meeting_id === meeting.id
          ? { ...row, ...actions.get(row.id), meeting_title: meeting.title }
          : row,
      ),
    )
  }

  /** Resolves to the text as it stands now: others may have changed it, too. */
  async function saveText(id: string, field: TextField, text: string, replaced: string) {
    let newest: Meeting | undefined
    const stored = await texts.save(`${id}:${field}`, text, replaced, {
      async write(wanted, expected) {
        const change = { [field]: wanted, expected: { [field]: expected } }
        if (field === 'transcript') return (await send(id, change))?.transcript ?? wanted
        newest = await patch(id, change)
        const answer = newest[field] ?? ''
        const isOld = answer.trim() === expected.trim() && wordsOf(wanted) !== wordsOf(expected)
        // Taken for saved, the new words would look like ones that somebody else has deleted.
        if (isOld) throw new Error(t('Could not save. Your draft is kept.'))
        return answer
      },
      async read(error) {
        newest = await read(id).catch((failure) => {
          // Told of the refusal alone, its user would have to save again what an outage holds up.
          if (isRefused(error)) throw failure
          return undefined
        })
        return newest && (newest[field] ?? '')
      },
      merge: field === 'notes' ? mergeText : undefined,
      isRepeated: isSentAgain(draftKey({ id }, field)),
    })
    if (newest) accept(newest)
    return stored
  }

  const saveSegment = (id: string, { index, start }: Passage, text: string, replaced: string) =>
    texts.save(`${id}:${index}`, text, replaced, {
      async write(wanted, expected) {
        const answer = await send(id, { utterance: { index, text: wanted, expected_text: expected } })
        return answer?.utterances?.[index]?.text ?? wanted
      },
      async read() {
        const segment = (await read(id).catch(() => undefined))?.utterances?.[index]
        // Of a transcript that was written anew it may be another one.
        return segment?.start === start ? segment.text : undefined
      },
    })

  /** Shows a change of the transcript at once, and takes it back when it fails. */
  async function optimistically(
    id: string,
    change: { index?: number; text: string; replaced: string },
    save: () => Promise<unknown>,
  ) {
    const { index, text, replaced } = change
    const show = (to: string, from: string) => {
      if (signal.aborted) return
      updateLibrary(library.meeting(id), (meeting) =>
        meeting ? patchTranscript(meeting, index, to, from) : meeting,
      )
      updateLibrary(library.meetings, (rows: Meeting[]) =>
        rows.map((row) => (row.id === id ? patchTranscript(row, index, to, from) : row)),
      )
    }
    show(text, replaced)
    try {
      await enqueue(id, save)
      // A refresh may have brought the old text back meanwhile.
      show(text, replaced)
    } catch (error) {
      show(replaced, text)
      throw error
    }
  }

  async function editSpeakers(id: string, edit: SpeakerEdit) {
    const answer = await enqueue(id, async (): Promise<Answer> => {
      try {
        return await patch(id, { speakers: edit })
      } catch (error) {
        const newName = edit.operation === 'assign' && renamed.get(`${id}:${edit.expected_speaker}`)
        if (newName && isRefused(error))
          return patch(id, { speakers: { ...edit, expected_speaker: newName } })
        // Made once more, a change that has arrived would offer to undo what it didn't do.
        const newest = isRefused(error) ? undefined : await read(id).catch(() => undefined)
        if (!newest || !hasArrived(edit, newest)) throw error
        return newest
      }
    })
    if (edit.operation === 'rename') for (const name of edit.names) renamed.set(`${id}:${name}`, edit.name)
    accept(answer)
    const { undo_token: undo } = answer
    if (!undo) return
    showUndoToast(app, {
      done: tellOf(edit),
      undo: async () => accept(await enqueue(id, () => patch(id, { undo }))),
      undoing: t('Undoing…'),
      undone: t('Speaker change undone'),
    })
  }

  return {
    saveTitle(meeting: Pick<Meeting, 'id'>, title: string, replaced: string) {
      if (!title.trim()) return Promise.reject(new Error(t('Enter a meeting title.')))
      return enqueue(meeting.id, () => saveText(meeting.id, 'title', title.trim(), replaced))
    },
    saveNotes: (meeting: Pick<Meeting, 'id'>, notes: string, replaced: string) =>
      enqueue(meeting.id, () => saveText(meeting.id, 'notes', notes, replaced)),
    saveTranscript: ({ id }: Meeting, text: string, replaced: string) =>
      optimistically(id, { text, replaced }, () => saveText(id, 'transcript', text, replaced)),
    saveSegment: (id: string, passage: Passage, text: string, replaced: string) =>
      optimistically(id, { index: passage.index, text, replaced }, () =>
        saveSegment(id, passage, text, replaced),
      ),
    editSpeakers,
    /** Has the service write notes and actions once more. */
    process: async ({ id }: Meeting) =>
      accept(await enqueue(id, () => api<Meeting>(`${requestPath('meetings', id)}/process`, 'POST'))),
    /** Resolves once everything that was changed so far has been saved, or has failed to be. */
    settled: async (id: string) => {
      await writes.get(id)
    },
  }
}

/** Whether the names that were to be replaced have gone. */
function hasArrived(edit: SpeakerEdit, meeting: Meeting) {
  if (edit.operation === 'assign') return meeting.utterances?.[edit.index]?.speaker !== edit.expected_speaker
  const present = people(meeting)
  return !edit.names.some((name) => present.includes(name))
}

function tellOf(edit: SpeakerEdit) {
  switch (edit.operation) {
    case 'remove':
      return t('{{v0}} removed', { v0: edit.names.length > 1 ? t('Attendees') : t('Attendee') })
    case 'assign':
      return t('Segment speaker changed to {{v0}}', { v0: edit.name })
    default:
      return t('Attendee renamed to {{v0}}', { v0: edit.name })
  }
}

/** The service may write blanks and marks in its own way. */
const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+/gu)?.join(' ')

const isRefused = (error: unknown) => statusOf(error) === 409
