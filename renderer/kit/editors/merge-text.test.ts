import { expect, test } from 'vitest'
import { mergeText } from './merge-text.ts'

test.each([
  ['changes of different lines', 'A\nb\nc', 'a\nb\nc', 'a\nb\nC', 'A\nb\nC'],
  ['two versions of one line', 'a mine', 'a', 'a theirs', 'a theirs\na mine'],
  ['a line written on beside one that was added', 'mine, more', 'mine', 'theirs\nmine', 'theirs\nmine, more'],
  ['a line added beside one that was written on', 'mine\nnew', 'mine', 'mine, more', 'mine, more\nnew'],
  ['lines that both added at one place', 'a\nmine', 'a', 'a\ntheirs', 'a\ntheirs\nmine'],
  [
    'a paragraph out of the list that somebody else wrote',
    'mine',
    '',
    '- one\n- two',
    '- one\n- two\n\nmine',
  ],
  ['the blank lines of what somebody else wrote', 'mine', '', '# One\n\ntwo', '# One\n\ntwo\nmine'],
  ['two versions of an item in one list', '1. mine', '1. a', '2. theirs', '2. theirs\n1. mine'],
])('keeps %s', (_, mine, original, theirs, merged) => {
  expect(mergeText(mine, original, theirs)).toBe(merged)
})
