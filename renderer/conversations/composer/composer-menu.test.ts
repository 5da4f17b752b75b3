/*
 * Checks that referenceOptions gives a meeting its start only if another shares its title: both
 * plannings keep theirs, while the single interview gets undefined.
 */
import { expect, test } from 'vitest'
import { referenceOptions } from './composer-menu.ts'

test('meetings that share a title tell when they were', () => {
  const held = (id: string, title: string, day: number) => ({
    id,
    title,
    started_at: `2026-03-0${day}T10:00Z`,
  })
  const meetings = [
    held('a', 'Weekly planning', 9),
    held('b', 'Interview', 8),
    held('c', 'Weekly planning', 2),
  ]
  expect(referenceOptions(meetings).map(({ heldAt }) => heldAt)).toEqual([
    meetings[0]?.started_at,
    undefined,
    meetings[2]?.started_at,
  ])
})
