import { expect, test } from 'vitest'
import { runRecordingStorm } from '#scripts/storm/run-recording-storm.ts'
import { runStorm } from '#scripts/storm/run-storm.ts'

test('everything the user writes arrives once and in order, whatever happens to service, page and account', async () => {
  // `npm run storm` has another seed each time.
  const { lost, doubled, disordered } = await runStorm(1)
  expect({ lost, doubled, disordered }).toEqual({ lost: [], doubled: [], disordered: [] })
})

test('every recording that its user wants arrives once and whole, however the app ends, and no other', async () => {
  const { lost, doubled, unwanted } = await runRecordingStorm(1, { recordings: 8 })
  expect({ lost, doubled, unwanted }).toEqual({ lost: [], doubled: [], unwanted: [] })
})
