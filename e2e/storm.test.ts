import { expect, test } from 'vitest'
import { runStorm } from '#scripts/storm/run-storm.ts'

test('everything the user writes arrives once and in order, whatever happens to service, page and account', async () => {
  // `npm run storm -- SEED` repeats a run that failed.
  const seed = Math.floor(Math.random() * 1e9)
  const { lost, doubled, disordered } = await runStorm(seed)
  expect({ seed, lost, doubled, disordered }).toEqual({ seed, lost: [], doubled: [], disordered: [] })
})
