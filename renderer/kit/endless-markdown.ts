import { parse, preprocess } from 'micromark'
import { blockQuote, list, setextUnderline } from 'micromark-core-commonmark'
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
/** About a fifth of a second, and drawing takes the same again. */
const mostRereading = 5_000_000
/** Inside of code, marks match nothing. After HTML, a link or an address, it may only look like code. */
const code = /\\.|(`+)(?!`).*?(?<!`)\1(?!`)|(`+|(?:<|\][([]|\[\^|:\/\/|www\.).*)/gis

let lastEndless = ''

/**
 * Whether reading a text as markdown would keep the page busy for minutes, or fail. Bots repeat whatever a hostile mail
 * made them, in messages and notes alike.
 */
export function isEndless(text: string) {
  if (deep.test(text) || punctuation.test(text) || hasEndlessTable(text)) return true
  // Most texts that look suspicious are harmless all the same: reading their blocks tells.
  const hasManyMarks = text.split(/\n\s*\n/).some((part) => countMarks(part) > mostMarks)
  if (!hasManyMarks && !hasManyEndings(text)) return false
  // Finding out took its time, and a text doesn't get better by going on, as it does while its bot writes.
  if (lastEndless && text.startsWith(lastEndless)) return true
  if (!hasEndlessBlocks(text)) return false
  lastEndless = text
  return true
}

/** Quotes, items and underlined headings that end, or go on for long. Code may only look like them. */
function hasManyEndings(text: string) {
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

/** Only the blocks of a text are read here, which is quick, or given up. */
function hasEndlessBlocks(text: string) {
  const tooLong = new Error('This text takes too long to read.')
  let reread = 0
  const countRereading = (events: number) => {
    reread += events
    if (reread > mostRereading) throw tooLong
  }
  try {
    const events = parse({ extensions: [gfm(), countedBlocks(countRereading)] })
      .document()
      .write(preprocess()(text, undefined, true))
    subtokenize(events)
    // Inside one paragraph, every mark of emphasis, of a link or of HTML is matched with all the others.
    return events.some(([kind, token]) => {
      if (kind !== 'enter' || token.contentType !== 'text' || token.next) return false
      let first = token
      while (first.previous) first = first.previous
      const paragraph = text.slice(first.start.offset, token.end.offset)
      return countMarks(paragraph.replace(code, '$2')) > mostMarks
    })
  } catch (error) {
    if (error === tooLong) return true
    throw error
  }
}

/**
 * Where a quote, an item or an underlined heading ends, all that was read is gone through, and for each line that goes
 * on with their paragraph without being marked, those before it.
 */
function countedBlocks(count: (events: number) => void): ReturnType<typeof gfm> {
  const counted = (container: typeof list): typeof list => ({
    ...container,
    exit(effects) {
      count(this.events.length)
      container.exit?.call(this, effects)
    },
  })
  const heading: typeof list = {
    ...setextUnderline,
    resolveTo(events, context) {
      count(events.length)
      return setextUnderline.resolveTo?.(events, context) ?? events
    },
  }
  let unmarked = 0
  const otherLine: typeof list = {
    tokenize(_effects, _ok, nok) {
      unmarked = this.parser.lazy[this.now().line - 1] ? unmarked + 1 : 0
      count(unmarked)
      return nok
    },
  }
  const items = Object.fromEntries(Array.from('*+-0123456789', (sign) => [sign.charCodeAt(0), counted(list)]))
  const bracket = '['.charCodeAt(0)
  const footnotes = [gfm().document?.[bracket] ?? []].flat().map(counted)
  return {
    document: { ...items, ['>'.charCodeAt(0)]: counted(blockQuote), [bracket]: footnotes, null: otherLine },
    flow: { ['-'.charCodeAt(0)]: heading, ['='.charCodeAt(0)]: heading },
  }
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
