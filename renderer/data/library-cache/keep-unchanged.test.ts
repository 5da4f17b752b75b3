/*
 * Checks by identity which objects survive from the known value, since an equal copy would still
 * count as new to whoever draws it.
 */
import { expect, it } from 'vitest'
import { keepUnchanged } from './keep-unchanged.ts'

const known = [
  { id: 'a', title: 'Budget', said: [{ text: 'Hello' }, { text: 'Hi' }] },
  { id: 'b', title: 'Launch', said: [] },
]

it('gives back what was known when nothing changed', () => {
  expect(keepUnchanged(known, structuredClone(known))).toBe(known)
})

it('makes new only what changed, wherever its row stands now', () => {
  const next = [{ id: 'new', title: '', said: [] }, ...structuredClone(known)]
  // Changes the clone only. The texts have no ids and are matched by position, so 'Hello' stays
  // the same object.
  next[1]?.said.splice(1, 1, { text: 'Hey' })
  const kept = keepUnchanged(known, next) as typeof known
  expect(kept).toEqual(next)
  expect(kept[2]).toBe(known[1])
  expect(kept[1]).not.toBe(known[0])
  expect(kept[1]?.said[0]).toBe(known[0]?.said[0])
})

it.each([
  [{ a: 1, b: undefined }, { a: 1 }],
  [{ a: 1 }, { a: 1, b: undefined }],
  [[1, 2], [1]],
  [new Date(1), new Date(2)],
  [null, {}],
])('never takes %o for %o', (before, after) => {
  // The comparison below is strict because `toEqual` would take a missing field for an undefined
  // one.
  const kept = keepUnchanged(before, after)
  expect(kept).not.toBe(before)
  expect(kept).toStrictEqual(after)
})
