import { diff3Merge } from 'node-diff3'

/** What two people made of one text, line by line. Where both changed the same lines, both versions stay. */
export function mergeText(mine: string, original: string, theirs: string) {
  const regions = diff3Merge(mine.split('\n'), original.split('\n'), theirs.split('\n'), {
    excludeFalseConflicts: true,
  })
  return regions.flatMap(({ ok, conflict }) => ok ?? (conflict ? settle(conflict) : [])).join('\n')
}

function settle({ a: mine, o: original, b: theirs }: { a: string[]; o: string[]; b: string[] }) {
  // Lines that were only added beside the changed ones are no other version of them.
  return put(mine, original, theirs) ?? put(theirs, original, mine) ?? [...theirs, ...mine]
}

/** `lines` with `changed` where `original` stands in them. */
function put(changed: string[], original: string[], lines: string[]) {
  if (!original.length) return undefined
  const place = lines.findIndex((_, start) => original.every((line, index) => lines[start + index] === line))
  return place < 0 ? undefined : lines.toSpliced(place, original.length, ...changed)
}
