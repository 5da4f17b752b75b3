/*
 * Checks the plain functions behind the library's list and the transcript's blocks, without
 * drawing a page. One test merges the four sources of meetings into a single order, one sorts
 * starts under their headings against a fixed clock, and one parts a speaker's passages by a
 * search.
 */
import { expect, test } from 'vitest'
import type { Meeting } from '#common/records/meeting.ts'
import { findPassages } from '../detail/transcript-blocks.ts'
import { dateGroup, listMeetings } from './meeting-list.ts'

/**
 * The title repeats the id, so a row can be told by either. Without a status it is a finished one.
 */
const at = (started_at: string, id: string, status = 'ready'): Meeting => ({
  id,
  title: id,
  started_at,
  status,
})

// "interrupted" is pending and not being sent, so its "uploading" rows from the service are
// dropped and a local one takes their place. "arriving" is being sent, so the service's row stays
// and the pending copy is left out.
test('each meeting is listed once, newest first, wherever it is on its way', () => {
  const pending = (id: string) => ({ id, title: id, started_at: '2026-03-04T10:00:00Z' })
  const listed = listMeetings({
    meetings: [
      at('2026-03-01', 'saved'),
      at('2026-03-09', 'planned', 'scheduled'),
      at('', 'undated'),
      at('2026-03-04', 'interrupted', 'uploading'),
    ],
    recordings: [
      at('2026-03-01', 'saved'),
      at('2026-03-03', 'failed', 'failed'),
      at('2026-03-02', 'transcribing', 'transcribing'),
      at('2026-03-05', 'ready, not in the history yet'),
      at('2026-03-04', 'arriving', 'uploading'),
      at('2026-03-06', 'being recorded', 'uploading'),
      at('2026-03-04', 'interrupted', 'uploading'),
    ],
    running: 'being recorded',
    sending: ['arriving'],
    pending: [pending('arriving'), pending('on this computer'), pending('interrupted'), pending('saved')],
  })
  expect(listed.map(({ id }) => id)).toEqual([
    'on this computer',
    'interrupted',
    'arriving',
    'failed',
    'transcribing',
    'saved',
    'undated',
  ])
  // Nobody sends it, whatever the service believes.
  expect(listed.find(({ id }) => id === 'interrupted')).toMatchObject({ status: 'failed', local: true })
})

// Days of the calendar count, not hours: 23:50 is still today although it lies ahead of 03:30. The
// 23rd is six days back and falls in the last seven, the 22nd is seven back and gets its month.
test.each([
  ['2026-03-30T00:10', 'Upcoming'],
  ['2026-03-29T23:50', 'Today'],
  ['2026-03-28T00:10', 'Yesterday'],
  ['2026-03-23T12:00', 'Last 7 days'],
  ['2026-03-22T12:00', 'March 2026'],
  ['', 'Undated'],
])('%s stands under “%s”', (start, group) => {
  expect(dateGroup(start, new Date('2026-03-29T03:30'))).toBe(group)
})

// Without a query Ana's three passages are one block. "shops" drops the middle one, so 0 and 2 are
// no longer neighbours and stand apart, each with its index in the whole transcript.
test('a search may part what one person said in one go', () => {
  const say = (speaker: string, text: string) => ({ speaker, text, start: 0, end: 1 })
  const utterances = [
    say('Ana', 'Shops first'),
    say('Ana', 'and then?'),
    say('Ana', 'more SHOPS'),
    say('Ben', 'Yes'),
  ]
  const indexes = (query: string) =>
    findPassages(utterances, query).blocks.map((block) => block.map(({ index }) => index))
  expect(indexes('')).toEqual([[0, 1, 2], [3]])
  expect(indexes('shops')).toEqual([[0], [2]])
  expect(findPassages(utterances, 'shops').count).toBe(2)
})
