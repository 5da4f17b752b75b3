/*
 * Checks how two changed versions of one text are brought together. Each row of the table holds a
 * title, my version, the original, their version and the expected result, and one test body runs
 * them all. The rows go from single words to lists, tables and texts of thousands of lines. They
 * also fix the order when both add at one place: "a mine" and "a theirs" over "a" give "a theirs
 * mine".
 */
import { expect, test } from 'vitest'
import { mergeText } from './merge-text.ts'

/**
 * 2,000 different paragraphs with blank lines between them, 3,999 lines in all.
 */
const long = Array.from({ length: 2_000 }, (_, index) => `Paragraph ${index}`).join('\n\n')
/**
 * 4,000 equal lines, so no line by itself tells which place in the other text it belongs to.
 */
const alike = 'a\n'.repeat(4_000)
/**
 * The same text with only its first letter changed, from "a" to "c".
 */
const other = `c${alike.slice(1)}`
/**
 * Changes the word in each paragraph, so that only the blank lines still equal those of the
 * original.
 */
const written = (text: string) => long.replaceAll('Paragraph', text)

// Some results look odd but are meant. List numbers stay as their writers left them, so "2." can
// come twice. A line that one side deleted stays if the other has written in it. Among thousands
// of equal lines nothing is matched up: both texts are kept, one below the other, and the last row
// feeds that result back in to show that it doesn't grow by another copy.
test.each([
  ['changes of different lines', 'A\nb\nc', 'a\nb\nc', 'a\nb\nC', 'A\nb\nC'],
  [
    'changes of lines below each other',
    '- [x] a\n- [ ] b',
    '- [ ] a\n- [ ] b',
    '- [ ] a\n- [x] b',
    '- [x] a\n- [x] b',
  ],
  [
    'changes of different words',
    '- [x] Call Ana',
    '- [ ] Call Ana',
    '- [ ] Call Ana now',
    '- [x] Call Ana now',
  ],
  [
    'changes of different words without blanks',
    '次の会議で話す',
    '会議で話す',
    '会議で必ず話す',
    '次の会議で必ず話す',
  ],
  ['words that both added at one place', 'a mine', 'a', 'a theirs', 'a theirs mine'],
  [
    'a new line below one that was written on',
    'a\nb mine\nnew',
    'a\nb',
    'a\nb theirs',
    'a\nb theirs mine\nnew',
  ],
  [
    'lines that both wrote on only once where both also added some',
    'a mine\nb mine\nnew',
    'a\nb',
    'a\nb theirs\nadded',
    'a mine\nb theirs mine\nadded\nnew',
  ],
  [
    'a list only once whose marks both editors write in their own way',
    '- a, mine\n- b\n- c',
    '* a\n* b\n* c',
    '- a\n- b, theirs\n- c',
    '- a, mine\n- b, theirs\n- c',
  ],
  ['a word that was added beside a corrected one', 'a, b mine, c', 'a, b, c', 'a, B, c', 'a, B mine, c'],
  ['a deleted line in which somebody else has written', 'a\nb mine\nc', 'a\nb\nc', 'a\nc', 'a\nb mine\nc'],
  [
    'a table only once in which both have written',
    '| a | b mine |\n| --- | ------ |\n| c | d |',
    '| a | b |\n| --- | --- |\n| c | d |',
    '|a|b|\n|---|---|\n|c theirs|d|',
    '| a | b mine |\n| --- | ------ |\n|c theirs|d|',
  ],
  [
    'a numbered item deleted while others add some above it',
    '1. a\n2. c mine',
    '1. a\n2. b\n3. c',
    '1. a\n2. theirs\n3. b\n4. c',
    '1. a\n2. theirs\n2. c mine',
  ],
  [
    'items that both have added above a paragraph in which one has written as well',
    '- a\n- mine\n\nb, more',
    '- a\n\nb',
    '- a\n- theirs\n\nb',
    '- a\n- theirs\n- mine\n\nb, more',
  ],
  ['two versions of one line', '- call\n- B', '- calls\n- b', '- called\n- b', '- called\n- call\n- B'],
  ['a line written on beside one that was added', 'mine, more', 'mine', 'theirs\nmine', 'theirs\nmine, more'],
  ['a line added beside one that was written on', 'mine\nnew', 'mine', 'mine, more', 'mine, more\nnew'],
  ['lines that both added at one place', 'a\nmine', 'a', 'a\ntheirs', 'a\ntheirs\nmine'],
  [
    'a new line only once that one of them has written on',
    'a\n\nnew li',
    'a',
    'a\n\nnew line',
    'a\n\nnew line',
  ],
  [
    'a paragraph out of the list that somebody else wrote',
    'mine',
    '',
    '- one\n- two',
    '- one\n- two\n\nmine',
  ],
  ['the blank lines of what somebody else wrote', 'mine', '', '# One\n\ntwo', '# One\n\ntwo\nmine'],
  [
    'the number that a list begins with when others delete its first item',
    '1. a\n2. b\n3. c\n\nd mine',
    '1. a\n2. b\n3. c\n\nd',
    '1. b\n2. c\n\nd',
    '1. b\n3. c\n\nd mine',
  ],
  [
    'a new row in its table when others begin a paragraph below that',
    '| a |\n| --- |\n| b |\n| mine |',
    '| a |\n| --- |\n| b |',
    '| a |\n| --- |\n| b |\n\ntheirs',
    '| a |\n| --- |\n| b |\n| mine |\n\ntheirs',
  ],
  [
    'a row whole that was written on when others add one below it',
    '| a | b |\n| --- | --- |\n| c | d mine |',
    '| a | b |\n| --- | --- |\n| c | d |',
    '| a | b |\n| --- | --- |\n| c | d |\n| e | f |',
    '| a | b |\n| --- | --- |\n|c|d mine|\n|e|f|',
  ],
  [
    'nothing of two paragraphs of which each has deleted one',
    'a\n\nc\n\nd',
    'a\n\nb\n\nc\n\nd',
    'a\n\nb\n\nd',
    'a\n\nd',
  ],
  [
    'only what was added to a long text that others have written anew',
    long.replace('Paragraph 7\n', 'Paragraph 7, mine\n'),
    long,
    written('Chapter'),
    `${written('Chapter')}\n\nParagraph 7, mine`,
  ],
  ['two versions of an item in one list', '1. mine', '1. a', '2. theirs', '2. theirs\n1. mine'],
  [
    'changes at both ends of a long text',
    `A\n\n${long}\n\nz, more`,
    `a\n\n${long}\n\nz`,
    `a\n\n${long}\n\nz\n\nnew`,
    `A\n\n${long}\n\nz, more\n\nnew`,
  ],
  ['both texts where thousands of lines are alike', `${alike}b`, alike, other, `${other}\n\n${alike}b`],
  [
    'such a text only once while it is written on',
    `${alike}b, more`,
    `${alike}b`,
    `${other}\n\n${alike}b`,
    `${other}\n\n${alike}b, more`,
  ],
])('keeps %s', (_, mine, original, theirs, merged) => {
  // The original goes between the two versions, in the order of the columns. The comparison is
  // exact, so blank lines and list marks count too.
  expect(mergeText(mine, original, theirs)).toBe(merged)
})
