import { diff3MergeRegions, diffComm, diffIndices } from 'node-diff3'

const mostLines = 30_000
const mostPairs = 500_000
/** Words that come again and again take longer than lines do. */
const mostPairsOfWords = 100_000

/**
 * What two people made of one text: all that either has added, without what either has deleted. Where both changed the
 * same words, both versions of their line stay.
 */
export function mergeText(...versions: [mine: string, original: string, theirs: string]) {
  // While items come and go above others, these count as the same.
  const [mine, original, theirs] = versions.map((text) => number(text, 0)) as typeof versions
  return number(merge(mine, original, theirs), 1)
}

/** Numbers the items of each list from its first one on. Code stays as it is. */
function number(text: string, step: 0 | 1) {
  const next: (number | undefined)[] = []
  const items = /^( *)(?:(`{3,}|~{3,})[\s\S]*?^ *\2|(\d+)(?=[.)](?: |$))|\S)/gm
  return text.replace(items, (line, { length: depth }, _, first) => {
    const current = first && (next[depth] ?? Number(first))
    next.length = depth
    next[depth] = first && current + step
    return first ? line.replace(first, current) : line
  })
}

function merge(mine: string, original: string, theirs: string) {
  const spellings = new Map([original, mine].flatMap(linesOf).map((line) => [tidy(line), line]))
  const respell = (text: string) => linesOf(text).map((line) => spellings.get(tidy(line)) ?? line)
  const lines = [linesOf(mine), respell(original), respell(theirs)] as const
  if (isQuick(lines)) return mergeLines(...lines)
  if (original && theirs.includes(original)) return theirs.replace(original, () => mine)
  return `${theirs}\n\n${mine}`
}

/** Each begins with its break, and with the blank lines above it. */
const linesOf = (text: string) => (text && `\n\n${text}`.match(/\n+[^\n]*/g)) || []

/**
 * The same for lines that differ only in how the service and the editor write them: without the widths of a table's
 * columns, which grow with their words, and the blank behind an empty item's mark.
 */
const tidy = (line: string) =>
  line
    .replace(/^(\s*)[*+](?= )/, '$1-')
    .replace(/(?<=^\n+)\|.*/, (row) => row.replace(/ *\| */g, '|').replace(/-{3,}/g, '---'))
    .replace(/(?<=\S) $/, '')

type Versions = readonly [mine: string[], original: string[], theirs: string[]]

/** Each line is compared with all that are like it. With thousands of them, that would take minutes. */
function isQuick([mine, original, theirs]: Versions, most = mostPairs) {
  if (Math.max(mine.length, original.length, theirs.length) > mostLines) return false
  const counts = new Map<string, number>()
  for (const line of original) counts.set(line, (counts.get(line) ?? 0) + 1)
  const countPairs = (lines: string[]) => lines.reduce((pairs, line) => pairs + (counts.get(line) ?? 0), 0)
  return countPairs(mine) + countPairs(theirs) <= most
}

const mergeLines = (mine: string[], original: string[], theirs: string[]) =>
  diff3MergeRegions(mine, original, theirs)
    .map((region) =>
      region.stable
        ? region.bufferContent.join('')
        : mergeChanged(region.aContent, region.oContent, region.bContent),
    )
    .join('')
    .replace(/^\n+/, '')

/** Whole lines that were added or deleted beside each other have no words in common, even if they look like it. */
function mergeChanged(mine: string[], original: string[], theirs: string[]): string {
  const all = [mine, original, theirs] as const
  // The first item of a list stands below a blank line, and is the same without it once others stand above it.
  const isList = all.some(([, second]) => second && !second.startsWith('\n\n'))
  if (isList && all.every(([first = '']) => first.startsWith('\n\n') && markOf(first))) {
    const [a, o, b] = all.map(([first = '', ...others]) => [first.slice(1), ...others])
    return `\n${mergeChanged(a ?? [], o ?? [], b ?? [])}`
  }
  const [own, others] = [changesOf(original, mine), changesOf(original, theirs)]
  const isWhole = [...own, ...others].every(
    ({ start, end, replacing, added }) => !replacing || (end - start === 1 && !added),
  )
  if (isWhole && withoutDisputed(own, others).length === own.length) return apply(original, others, own)
  const words = [wordsOf(mine), wordsOf(original), wordsOf(theirs)] as const
  if (isQuick(words, mostPairsOfWords)) return mergeWords(...words)
  // One of them has written a long text anew: there the other's lines stand below it.
  const [byMe = '', byThem = ''] = [own, others].map((changes) =>
    changes.map(({ replacing, added }) => replacing + added).join(''),
  )
  return byMe.length < byThem.length ? theirs.join('') + byMe : mine.join('') + byThem
}

/** A mark with its box, a word with the blank before it, or any other sign. */
const wordsOf = (lines: string[]): string[] =>
  lines
    .map(tidy)
    .join('')
    .match(/^ *(?:[-*+>]|#+|\d+[.)])(?: \[[ x]\])?(?: |$)| ?(?:\p{Lo}|[\p{L}\p{N}]+)|\n+|\s|./gmu) ?? []

/** What is disputed is settled both ways. Lines that this makes different stay twice. */
function mergeWords(mine: string[], original: string[], theirs: string[]) {
  const [own, others] = [changesOf(original, mine), changesOf(original, theirs)]
  const theirWay = apply(original, others, withoutDisputed(own, others))
  const myWay = apply(original, withoutDisputed(others, own), own)
  return diffComm(theirWay.split('\n'), myWay.split('\n'))
    .flatMap(({ common, buffer1 = [], buffer2 = [] }) => common ?? both(buffer1, buffer2))
    .join('\n')
}

/** `replacing` stands for the words from `start` to `end`, `added` behind them. */
type Change = { start: number; end: number; replacing: string; added: string; deletesLine: boolean }

/** Word for word. What is new stands behind what was there, a new line behind the one above it. */
function changesOf(original: string[], text: string[]) {
  let last = 0
  return diffIndices(original, text).map(({ buffer1: [from, length], buffer2Content }): Change => {
    const [gone, added] = [original.slice(from, from + length), [...buffer2Content]]
    const moved = length ? gone : added
    const isMovable = () => start > last && moved.at(-1) === original[start - 1]
    let start = from
    while ((!length || !added.length) && !moved[0]?.startsWith('\n') && isMovable()) {
      moved.unshift(...moved.splice(-1))
      start -= 1
    }
    last = start + length
    const beginsLine = (word: string) => word.startsWith('\n')
    const newLine = added.findIndex((word, place) => place >= length && beginsLine(word))
    const rest = !length ? 0 : newLine < 0 ? added.length : newLine
    const [replacing, more] = [added.slice(0, rest).join(''), added.slice(rest).join('')]
    return { start, end: last, replacing, added: more, deletesLine: gone.some(beginsLine) }
  })
}

const withoutDisputed = (changes: Change[], others: Change[]) =>
  changes.filter((change) => !others.some((other) => isDisputed(change, other)))

/** Whether both have changed the same words, or one has gone on in a line that the other has deleted. */
function isDisputed(one: Change, other: Change) {
  const goesOn = ({ start, added }: Change, { end, deletesLine }: Change) =>
    deletesLine && start === end && /^[^\n]/.test(added)
  return (one.start < other.end && other.start < one.end) || goesOn(one, other) || goesOn(other, one)
}

function apply(original: string[], theirs: Change[], mine: Change[]) {
  const words = [...original, '']
  const [byThem = [], byMe = []] = [theirs, mine].map((changes) => {
    const between: string[] = []
    for (const { start, end, replacing, added } of changes) {
      words.fill('', start, end)
      if (start < end) words[start] = replacing
      between[end] = (between[end] ?? '') + added
    }
    return between
  })
  return words
    .map((word, place) => {
      const isInLine = /^[^\n]/.test(original[place] ?? '')
      return join(byThem[place] ?? '', byMe[place] ?? '', isInLine) + word
    })
    .join('')
}

/** What both have added at one place, perhaps before more of its line. Whoever has begun a new line goes on there. */
function join(theirs: string, mine: string, isInLine: boolean) {
  if (has(theirs, mine)) return theirs
  if (has(mine, theirs)) return mine
  const isAbove = (text: string) => isInLine && /^.+\n/.test(text)
  if (isAbove(theirs)) return theirs + mine
  if (isAbove(mine)) return mine + theirs
  const [[first = '', ...above], [second = '', ...below]] = [theirs.split('\n'), mine.split('\n')]
  const isOneWord = /[\p{Ll}\p{Lu}\p{N}]$/u.test(first) && /^[\p{Ll}\p{Lu}\p{N}]/u.test(second)
  // An item's own items stand right below it, and the next lines of a list or a table before a new paragraph.
  const rest = depthOf(below[0]) > depthOf(above[0]) ? both(below, above) : both(above, below)
  return [first + (isOneWord ? ' ' : '') + second, ...rest].join('\n')
}

/** Below zero for a blank line. */
const depthOf = (line = '') => line.search(/\S/)

/** A second tab may have begun with what was just being typed in the first. */
const has = (text: string, part: string) =>
  text.startsWith(part) || (/\S\s+\S/.test(part) && text.includes(part))

const both = (theirs: string[], mine: string[]) => [...theirs, ...gap(theirs, mine), ...mine]

/** Right below an item of a list, a line without a mark of its own would become part of that item. */
function gap(above: string[], below: string[]) {
  const [last, first] = [above.at(-1), below[0]]
  return last && first && markOf(last) !== markOf(first) ? [''] : []
}

/** What makes a line of markdown an item, a quote or a heading. */
const markOf = (line: string) =>
  line
    .match(/^\s*([-*+>]|#+|\d+[.)])\s/)?.[1]
    ?.replace(/\d+/, '')
    .replace(/[*+]/, '-')
