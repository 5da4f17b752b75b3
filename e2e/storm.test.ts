import { expect, test } from 'vitest'
import { runStorm } from '#scripts/storm/run-storm.ts'

test('everything the user writes arrives once and in order, whatever happens to service, page and account', async () => {
  // `npm run storm` has another seed each time.
  const { lost, doubled, disordered } = await runStorm(1)
  expect({ lost, doubled, disordered }).toEqual({ lost: [], doubled: [], disordered: [] })
})
