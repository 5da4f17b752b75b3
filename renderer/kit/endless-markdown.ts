import { parse, preprocess } from 'micromark'
import { gfm } from 'micromark-extension-gfm'
import { subtokenize } from 'micromark-util-subtokenize'

/** Nobody nests lists, quotes and footnotes so deep. */
const deep = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t]|\[\^[^\]\s]+\]:)){30}/m
/** An address may end before each of these, and at every one all the others are read again. */
const punctuation = /(?<![!"'),.:;?\]_~*])(?:[!"'),.:;?\]_~*]|&[a-z]+;){1000}/i
const mostMarks = 2_000
const mostMissingCells = 20_000
const lineBreak = /\r\n?|\n/
/** Where quotes, items and footnotes begin */
const beginnings = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])(?=\s|$)|\[\^[^\]\s]+\]:))+/
const itemInItem = /[-+*.)][ \t]+\S/
const underline = /^ {0,3}(?:=+|-+)[ \t]*$/
const mostEndings = 2_000
const mostLines = 2_000

/**
 * Whether reading a text as markdown would keep the page busy for minutes, or fail. Bots repeat whatever a hostile mail
 * made them, in messages and notes alike.
 */
export function isEndless(text: string) {
  return (
    deep.test(text) ||
    punctuation.test(text) ||
    hasEndlessLines(text) ||
    hasEndlessTable(text) ||
    hasEndlessParagraph(text)
  )
}

/**
 * Where a quote, an item or an underlined heading ends, all that was read is gone through, and for each further line of
 * an item those before it.
 */
function hasEndlessLines(text: string) {
  let endings = 0
  let begun = ''
  let isInside = false
  let lines = 0
  return text.split(lineBreak).some((line) => {
    const before = begun
    begun = beginnings.exec(line)?.[0] ?? ''
    if (begun.length < before.length || itemInItem.test(begun) || underline.test(line)) endings++
    if (begun) isInside = true
    // After an empty line, only what is indented still belongs to the item.
    else if (lines === 0 && /^\S/.test(line)) isInside = false
    if (begun) lines = 1
    else lines = line.trim() ? lines + 1 : 0
    return endings > mostEndings || (isInside && lines > mostLines)
  })
}

/** Inside one paragraph, every mark of emphasis, of a link or of HTML is matched with all the others. */
function hasEndlessParagraph(text: string) {
  if (text.split(/\n\s*\n/).every((part) => countMarks(part) <= mostMarks)) return false
  // It may be a long table, list or piece of code: only its blocks are read here, which is quick.
  const events = parse({ extensions: [gfm()] })
    .document()
    .write(preprocess()(text, undefined, true))
  subtokenize(events)
  let marks = 0
  return events.some(([kind, token]) => {
    if (kind !== 'enter' || token.contentType !== 'text') return false
    const line = text.slice(token.start.offset, token.end.offset)
    marks = countMarks(line) + (token.previous ? marks : 0)
    return marks > mostMarks
  })
}

/** Every row gets all columns of its table, however few of its cells are written. */
function hasEndlessTable(text: string) {
  let columns = 0
  let missing = 0
  for (const line of text.split(lineBreak)) {
    const cells = line.split('|')
    if (/^ *$/.test(line)) columns = 0
    else if (/^[-:|> \t]+$/.test(line))
      columns = Math.max(columns, cells.filter((cell) => cell.includes('-')).length)
    missing += Math.max(0, columns - cells.length)
  }
  return missing > mostMissingCells
}

const countMarks = (text: string) => text.split(/[*_~`\]<]/).length - 1
