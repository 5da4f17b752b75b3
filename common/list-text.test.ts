/*
 * Checks that English joins names with commas alone, while other languages follow their own list
 * rules.
 */
import { expect, test } from 'vitest'
import { listText } from './list-text.ts'

test.each([
  ['en', 'Ada, Ben, Cem'],
  ['de', 'Ada, Ben und Cem'],
  ['ja', 'Ada、Ben、Cem'],
  ['zh-Hans', 'Ada、Ben和Cem'],
] as const)('%s joins names as %s', (locale, line) => {
  expect(listText(['Ada', 'Ben', 'Cem'], locale)).toBe(line)
})
