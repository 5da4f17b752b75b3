/*
 * Removes a row from several shapes of cached value and restores it from the value before, then
 * puts a row back among others that have changed meanwhile. One letter stands for one row, so
 * 'abc' makes three.
 */
import { expect, it } from 'vitest'
import { removeListItem, restoreListItem } from './list-items.ts'

const rows = (ids: string) => [...ids].map((id) => ({ id }))
const meeting = (id: string, actions: string) => ({ id, action_items: rows(actions) })

it.each([
  ['a list', rows('abc'), 'b', rows('ac')],
  ['pages', { pages: [rows('ab'), rows('c')], next: 2 }, 'b', { pages: [rows('a'), rows('c')], next: 2 }],
  ["a meeting's actions", meeting('m', 'xyz'), 'x', meeting('m', 'yz')],
  [
    'the actions of listed meetings',
    [meeting('m', 'x'), meeting('n', 'yz')],
    'z',
    [meeting('m', 'x'), meeting('n', 'y')],
  ],
  ['a list without it', rows('abc'), 'z', rows('abc')],
  ['a value without rows', { url: 'https://example.com' }, 'a', { url: 'https://example.com' }],
])('removes a row from %s and puts it back', (_, data, id, without) => {
  // A copy made before the calls shows that neither function changes its input.
  const before = structuredClone(data)
  const removed = removeListItem(data, id)
  expect(removed).toEqual(without)
  expect(restoreListItem(removed, data, id)).toEqual(before)
  expect(data).toEqual(before)
})

// In the first case 'c' and 'd' followed 'b'. As 'c' is gone, 'b' goes before 'd'.
it.each([
  ['before the first row that followed it and is still there', 'xdae', 'abcd', 'b', 'xbdae'],
  ['at the end when none of them is', 'xa', 'abcd', 'b', 'xab'],
  ['into an empty list', '', 'ab', 'a', 'a'],
  ['not twice', 'ba', 'ab', 'a', 'ba'],
])('puts a row back %s', (_, now, before, id, restored) => {
  expect(restoreListItem(rows(now), rows(before), id)).toEqual(rows(restored))
})
