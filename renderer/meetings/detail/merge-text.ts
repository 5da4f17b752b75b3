import { diff3Merge } from 'node-diff3'

/** What two people made of one text, line by line. Where both changed the same lines, both versions stay. */
export function mergeText(mine: string, original: string, theirs: string) {
  const regions = diff3Merge(mine.split('\n'), original.split('\n'), theirs.split('\n'), {
    excludeFalseConflicts: true,
  })
  return regions
    .flatMap(({ ok, conflict }) => ok ?? [...(conflict?.b ?? []), ...(conflict?.a ?? [])])
    .join('\n')
}
