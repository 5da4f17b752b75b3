/*
 * Runs three storms, over messages, recordings and shared notes, and expects each to report no
 * damage. The work is done in the imported runners: each takes the seed 1 here and returns lists
 * of what went wrong, sorted by kind.
 */
import { expect, test } from 'vitest'
import { runNotesStorm } from '#scripts/storm/run-notes-storm.ts'
import { runRecordingStorm } from '#scripts/storm/run-recording-storm.ts'
import { runStorm } from '#scripts/storm/run-storm.ts'

test('everything the user writes arrives once and in order, whatever happens to service, page and account', async () => {
  // `npm run storm` has another seed each time.
  const { lost, doubled, disordered } = await runStorm(1)
  // Compared as one object, so that a failure shows all three lists together and not just the
  // first that isn't empty.
  expect({ lost, doubled, disordered }).toEqual({ lost: [], doubled: [], disordered: [] })
})

test('every recording that its user wants arrives once and whole, however the app ends, and no other', async () => {
  const { lost, doubled, unwanted } = await runRecordingStorm(1, { recordings: 8 })
  expect({ lost, doubled, unwanted }).toEqual({ lost: [], doubled: [], unwanted: [] })
})

test('every word that two people write in the notes of one meeting stays, once and in its line, and both see it', async () => {
  const { lost, doubled, displaced, outdated } = await runNotesStorm(1, { words: 80 })
  expect({ lost, doubled, displaced, outdated }).toEqual({
    lost: [],
    doubled: [],
    displaced: [],
    outdated: [],
  })
})
