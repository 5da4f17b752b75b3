/*
 * Runs the changes of a meeting against a test service whose next answers can be refused, altered
 * or lost, and checks what is stored, what the cache shows and which error comes out. The tests
 * share one signed-in page, so titles, speakers and passages carry over from one to the next; only
 * the notes are set anew before each. The last test deletes its meeting.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { Meeting } from '#common/records/meeting.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let meetings: ReturnType<typeof import('../meetings.ts').meetings>
let library: typeof import('#renderer/data/library.ts').library
let cache: typeof import('#renderer/data/library-cache.ts')
let meeting: Meeting

// The modules are loaded only after the sign-in, which is why the variables above are typed by
// `typeof import`.
beforeAll(async () => {
  ;({ service } = await signInPage({ account: 'lively' }))
  ;({ library } = await import('#renderer/data/library.ts'))
  cache = await import('#renderer/data/library-cache.ts')
  meetings = (await import('../meetings.ts')).meetings()
  // With the list in the cache, an accepted change alters its rows instead of fetching it anew.
  await cache.refreshLibrary(library.meetings)
  await cache.refreshLibrary(library.recordings)
})

const stored = async () => (await library.meeting(meeting.id).load()) as Meeting

/**
 * Saving a passage takes its index along with its `start`, by which a passage that is read again
 * is known to be the same.
 */
function passage(index: number) {
  const utterance = meeting.utterances?.[index]
  if (!utterance) throw new Error('The meeting is too short.')
  return { ...utterance, index }
}

beforeEach(async () => {
  const [newest] = await library.meetings.load()
  if (!newest) throw new Error('The account has no meetings.')
  // `stored` takes the id from `meeting`, so the list's row has to be set first.
  meeting = newest
  meeting = await stored()
  const { notes = '' } = meeting
  // `meeting` was read before this save and still holds the former notes, so the tests name this
  // text as the replaced one themselves.
  await meetings.changes.saveNotes(meeting, 'One\n\nTwo\n\nThree', notes)
})

test('notes that two people write at once hold what both wrote', async () => {
  const { changes } = meetings
  const base = 'One\n\nTwo\n\nThree'
  await changes.saveNotes(meeting, 'One, by Ana\n\nTwo\n\nThree', base)
  await changes.saveNotes(meeting, 'One\n\nTwo\n\nThree, by Ben', base)
  expect((await stored()).notes).toBe('One, by Ana\n\nTwo\n\nThree, by Ben')

  // Ana is quicker many times.
  await service.next('PATCH /meetings/:meeting', { status: 409 }, 8)
  // Eight refusals in a row must not make the save give up.
  await changes.saveNotes(meeting, 'One\n\nTwo, by Ben\n\nThree', base)
  expect((await stored()).notes).toBe('One, by Ana\n\nTwo, by Ben\n\nThree, by Ben')

  // Ana and Cem both added to the same line, and both additions must survive.
  await changes.saveNotes(meeting, 'One, by Cem\n\nTwo\n\nThree', base)
  const { notes } = await stored()
  expect(notes).toContain('One, by Ana, by Cem')
})

test('notes that were refused just before an outage fail by that, so that they are tried again', async () => {
  // The refusal makes the save read the newest notes, and that read meets the outage. Its 503 has
  // to come out, not the 409.
  await service.next('PATCH /meetings/:meeting', { status: 409 })
  await service.next('GET /meetings/:meeting', { status: 503 })
  const save = meetings.changes.saveNotes(meeting, 'One, by Ben', 'One\n\nTwo\n\nThree')
  await expect(save).rejects.toMatchObject({ status: 503 })
})

test('a save whose answer is lost has saved, and the next goes on from there', async () => {
  const { changes } = meetings
  await service.next('PATCH /meetings/:meeting', { drop: 'answer' })
  // Both are queued at once. The second names as replaced what was typed, blanks included, though
  // 'Plan B' was sent trimmed.
  const saves = [
    changes.saveTitle(meeting, 'Plan B  ', meeting.title),
    changes.saveTitle(meeting, 'Plan C', 'Plan B  '),
  ]
  await Promise.all(saves)
  expect((await stored()).title).toBe('Plan C')
  await expect(changes.saveTitle(meeting, '  ', 'Plan C')).rejects.toThrow('Enter a meeting title.')
})

test('what is saved before anybody has opened the meetings leaves this device with their list', async () => {
  await cache.clearLibraryOwner(library.meetings.key)
  await meetings.changes.saveTitle(meeting, 'Plan D', meeting.title)
  const listed = () => cache.peekLibrary(library.meetings)?.find(({ id }) => id === meeting.id)
  // The save doesn't wait for the list to be fetched, hence the polling.
  await expect.poll(listed).toMatchObject({ title: 'Plan D' })
})

test('an answer that only claims to have saved loses no words', async () => {
  const { changes } = meetings
  const base = 'One\n\nTwo\n\nThree'
  // The empty answer lacks the meeting's id. The other has the id but the old notes, although the
  // words sent had "Four" added.
  for (const body of [{}, { ...meeting, notes: base }]) {
    await service.next('PATCH /meetings/:meeting', { body })
    await expect(changes.saveNotes(meeting, `${base}\n\nFour`, base)).rejects.toThrow()
  }
  await changes.saveNotes(meeting, `${base}\n\nFour, five`, base)
  expect((await stored()).notes).toBe(`${base}\n\nFour, five`)
})

test.each(['title', 'passage'])(
  'a %s that an outage stopped replaces nobody else’s words unasked',
  async (of) => {
    const { createMeetingChanges } = await import('./changes.ts')
    // A second set of changes has its own queue and its own memory of texts, as another device
    // would.
    const [here, elsewhere] = [meetings.changes, createMeetingChanges(meetings.app)]
    const save = (changes: typeof here, text: string) =>
      of === 'title'
        ? changes.saveTitle(meeting, text, meeting.title)
        : changes.saveSegment(meeting.id, passage(2), text, passage(2).text)
    await save(elsewhere, 'Written elsewhere')
    await service.next('PATCH /meetings/:meeting', { status: 503 })
    await expect(save(here, 'Written here')).rejects.toThrow('not available')
    // The outage told nobody of the other text, so this try must still be refused; only the one
    // after it may replace what was written elsewhere.
    await expect(save(here, 'Written here')).rejects.toThrow('changed elsewhere')
    await save(here, 'Written here')
  },
)

test('a corrected transcript needs no meeting in the answer', async () => {
  const { changes } = meetings
  // One empty answer for each save: both then take the text they sent as the stored one.
  await service.next('PATCH /meetings/:meeting', { body: {} }, 2)
  await changes.saveSegment(meeting.id, passage(0), 'Something else', passage(0).text)
  await changes.saveTranscript(meeting, 'Something else', meeting.transcript ?? '')
})

test('a refused passage shows its old text again', async () => {
  const text = (of?: Meeting | null) => of?.utterances?.[0]?.text
  const resource = library.meeting(meeting.id)
  await cache.refreshLibrary(resource)
  const before = text(meeting) ?? ''
  await service.next('PATCH /meetings/:meeting', { status: 503 })
  const save = meetings.changes.saveSegment(meeting.id, passage(0), 'Something else', before)
  // Checked before the save is awaited, since the new text is shown before the request is
  // answered.
  expect(text(cache.peekLibrary(resource))).toBe('Something else')
  await expect(save).rejects.toThrow()
  expect(text(cache.peekLibrary(resource))).toBe(before)
})

test('a passage that was changed elsewhere is refused once, and replaced by the next try', async () => {
  const spoken = passage(1).text
  await meetings.changes.saveSegment(meeting.id, passage(1), 'From elsewhere', spoken)
  // Both tries name the text from before the other change as the replaced one.
  const correct = () => meetings.changes.saveSegment(meeting.id, passage(1), 'Typed here', spoken)
  await expect(correct()).rejects.toThrow('This was changed elsewhere')
  await correct()
  expect((await stored()).utterances?.[1]?.text).toBe('Typed here')
})

test('a speaker’s new name that has arrived counts, whatever became of the answer', async () => {
  const names = [meeting.utterances?.[0]?.speaker ?? '']
  const rename = (name: string) =>
    meetings.changes.editSpeakers(meeting.id, { operation: 'rename', names, name })
  await service.next('PATCH /meetings/:meeting', { status: 503 })
  await expect(rename('Ada Brandt')).rejects.toThrow()
  await service.next('PATCH /meetings/:meeting', { body: {} })
  await expect(rename('Ada Brandt')).rejects.toThrow()
  // This time the change is stored. The meeting is read after the failure, and as the old name is
  // gone from it, the rename counts.
  await service.next('PATCH /meetings/:meeting', { drop: 'answer' })
  await rename('Ada Brandt')
  expect((await stored()).utterances?.[0]?.speaker).toBe('Ada Brandt')
})

test('a speaker can be corrected while their name is being changed', async () => {
  const { editSpeakers } = meetings.changes
  const { speaker } = passage(0)
  // The second edit still expects the former name. When that is refused, it is sent again with
  // 'Dora Lang', remembered from the rename.
  await Promise.all([
    editSpeakers(meeting.id, { operation: 'rename', names: [speaker], name: 'Dora Lang' }),
    editSpeakers(meeting.id, { operation: 'assign', index: 0, expected_speaker: speaker, name: 'Ben Okoro' }),
  ])
  expect((await stored()).utterances?.[0]?.speaker).toBe('Ben Okoro')
})

test('a meeting is removed after its last change, and stands where it was when that is refused', async () => {
  const { changes, removal } = meetings
  const ids = () => cache.peekLibrary(library.meetings)?.map(({ id }) => id)
  const before = ids()
  await service.next('DELETE /meetings/:meeting', { status: 503 })
  const save = changes.saveNotes(meeting, 'Last words', 'One\n\nTwo\n\nThree')
  // Given `settled`, the removal can wait for the notes that are still being saved, while the list
  // drops the meeting at once.
  const refused = removal(meeting, changes.settled)
  expect(ids()).not.toContain(meeting.id)
  await expect(refused).rejects.toThrow()
  await save
  expect(ids()).toEqual(before)
  const sent = (await service.requests()).map(({ method }) => method)
  // Last places are compared because earlier tests may have sent such requests, too.
  expect(sent.lastIndexOf('PATCH')).toBeLessThan(sent.lastIndexOf('DELETE'))

  // The meeting is deleted though the answer is lost, and the removal must not fail by that.
  await service.next('DELETE /meetings/:meeting', { drop: 'answer' })
  await removal(meeting, changes.settled)
  expect(await library.meeting(meeting.id).load()).toBeNull()
})
