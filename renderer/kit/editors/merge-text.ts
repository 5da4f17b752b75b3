import { diff3Merge, diff3MergeRegions, type IUnstableRegion } from 'node-diff3'

/** A long text has hundreds of blank lines. There, each belongs to the line after it. */
const separators = [/\n/, /(?<!\n)\n/]
const mostLines = 30_000
const mostPairs = 500_000

/** What two people made of one text, line by line. Where both changed the same lines, both versions stay. */
export function mergeText(mine: string, original: string, theirs: string) {
  for (const separator of separators) {
    const split = (text: string) => text.split(separator)
    const lines = [split(mine), split(original), split(theirs)] as const
    if (isQuick(...lines)) return mergeLines(...lines)
  }
  if (original && theirs.includes(original)) return theirs.replace(original, () => mine)
  return `${theirs}\n\n${mine}`
}

/** Each line is compared with all that are like it. With thousands of them, that would take minutes. */
function isQuick(mine: string[], original: string[], theirs: string[]) {
  if (Math.max(mine.length, original.length, theirs.length) > mostLines) return false
  const counts = new Map<string, number>()
  for (const line of original) counts.set(line, (counts.get(line) ?? 0) + 1)
  const countPairs = (lines: string[]) => lines.reduce((pairs, line) => pairs + (counts.get(line) ?? 0), 0)
  return countPairs(mine) + countPairs(theirs) <= mostPairs
}

function mergeLines(mine: string[], original: string[], theirs: string[]) {
  const regions = diff3Merge(mine, original, theirs, { excludeFalseConflicts: true })
  return regions.flatMap(({ ok, conflict }) => ok ?? (conflict ? settle(conflict) : [])).join('\n')
}

type Conflict = { a: string[]; o: string[]; b: string[] }

function settle({ a: mine, o: original, b: theirs }: Conflict): string[] {
  if (!original.length) return bothAdded(theirs, mine)
  // Lines that were only added beside the changed ones are no other version of them.
  const settled =
    put(mine, original, theirs) ?? put(theirs, original, mine) ?? mergeWords(mine, original, theirs)
  if (settled) return settled
  const isSameList = original.length > 1 && [mine, theirs].every(({ length }) => length === original.length)
  if (!isSameList) return weave(mine, original, theirs) ?? both(theirs, mine)
  const at = (lines: string[], line: number) => lines.slice(line, line + 1)
  return original.flatMap((_, line) =>
    settle({ a: at(mine, line), o: at(original, line), b: at(theirs, line) }),
  )
}

/** Line by line, where each line of the original still begins one in both versions: between those, lines were only added. */
function weave(mine: string[], original: string[], theirs: string[]) {
  if (!original.length || mine.length + theirs.length <= 2) return undefined
  const merged: string[] = []
  let [mineFrom, theirsFrom] = [0, 0]
  for (const line of original) {
    const [inMine, inTheirs] = [find(line, mine, mineFrom), find(line, theirs, theirsFrom)]
    if (inMine === mine.length || inTheirs === theirs.length) return undefined
    merged.push(...bothAdded(theirs.slice(theirsFrom, inTheirs), mine.slice(mineFrom, inMine)))
    ;[mineFrom, theirsFrom] = [inMine + 1, inTheirs + 1]
    const [a, b] = [mine.slice(inMine, mineFrom), theirs.slice(inTheirs, theirsFrom)]
    merged.push(...settle({ a, o: [line], b }))
  }
  return [...merged, ...bothAdded(theirs.slice(theirsFrom), mine.slice(mineFrom))]
}

function find(line: string, lines: string[], from: number) {
  const isIt = (other = '') => (line.trim() ? other.startsWith(line) : other === line)
  let place = from
  while (place < lines.length && !isIt(lines[place])) place++
  return place
}

/** New lines of both. A second tab may have begun with what was just being typed in the first. */
function bothAdded(theirs: string[], mine: string[]) {
  const goesOn = (lines: string[], begun: string[]) =>
    begun.some((line) => line.trim()) && lines.join('\n').startsWith(begun.join('\n'))
  if (goesOn(theirs, mine)) return theirs
  return goesOn(mine, theirs) ? mine : both(theirs, mine)
}

const both = (theirs: string[], mine: string[]) => [...theirs, ...gap(theirs, mine), ...mine]

/** Lines of which both have changed other words. Changes without a word between them are two versions of one. */
function mergeWords(...versions: [mine: string[], original: string[], theirs: string[]]) {
  const split = (lines: string[]): string[] => lines.join('\n').match(/\s|\p{Lo}|[\p{L}\p{N}]+|./gu) ?? []
  const [mine, original, theirs] = versions.map(split) as typeof versions
  if (!original.length || !isQuick(mine, original, theirs)) return undefined
  let merged = ''
  let [last, isApart] = ['', true]
  for (const region of diff3MergeRegions(mine, original, theirs)) {
    const alike = region.stable ? undefined : changedAlike(region)
    const text = region.stable ? region.bufferContent.join('') : (alike ?? joinAdded(region))
    const by = region.stable ? region.buffer : alike === undefined ? 'both' : 'o'
    // Lines that both have begun at one place stay two.
    if (text === undefined || (by === 'both' && /(?:^|\n)$/.test(merged))) return undefined
    if (by === 'o') isApart ||= /[\p{L}\p{N}\n]/u.test(text)
    else if (isApart || by === last) [last, isApart] = [by, false]
    else return undefined
    merged += text
  }
  return merged.split('\n')
}

/** What both have put in place of the same: their editors write the marks of a list in their own way. */
function changedAlike({ aContent, oContent, bContent }: IUnstableRegion<string>) {
  const [mine, theirs] = [aContent.join(''), bContent.join('')]
  return oContent.length && mine === theirs ? mine : undefined
}

/** What both have written on at one place, where one of them may have the other's already. */
function joinAdded({ aContent, oContent, bContent }: IUnstableRegion<string>) {
  const [mine, theirs] = [aContent.join(''), bContent.join('')]
  if (oContent.length) return undefined
  if (mine.startsWith(theirs)) return mine
  if (theirs.startsWith(mine)) return theirs
  // Whoever has begun a new line goes on there.
  const [first, second] = theirs.includes('\n') ? [mine, theirs] : [theirs, mine]
  if (first.includes('\n') && !second.startsWith('\n')) return undefined
  const isOneWord = /[\p{Ll}\p{Lu}\p{N}]$/u.test(first) && /^[\p{Ll}\p{Lu}\p{N}]/u.test(second)
  return first + (isOneWord ? ' ' : '') + second
}

/** Right below an item of a list, a line without a mark of its own would become part of that item. */
function gap(above: string[], below: string[]) {
  const [last, first] = [above.at(-1), below[0]]
  return last && first && markOf(last) !== markOf(first) ? [''] : []
}

/** What makes a line of markdown an item, a quote or a heading. */
const markOf = (line: string) => line.match(/^\s*([-*+>]|#+|\d+[.)])\s/)?.[1]?.replace(/\d+/, '')

/** `lines` with `changed` where `original` stands in them. */
function put(changed: string[], original: string[], lines: string[]) {
  if (!original.some((line) => line.trim())) return undefined
  const place = lines.findIndex((_, start) => original.every((line, index) => lines[start + index] === line))
  return place < 0 ? undefined : lines.toSpliced(place, original.length, ...changed)
}
