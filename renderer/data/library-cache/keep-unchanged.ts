type Fields = Record<string, unknown>

const isPlain = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

/**
 * The new value, with every part of the known one that still holds: whoever draws it then draws only what changed. Rows
 * are known by their ids, so that one more at the top doesn't make all of them new.
 */
export function keepUnchanged(known: unknown, next: unknown): unknown {
  if (Array.isArray(known) && Array.isArray(next)) {
    const rows = new Map(known.map((row, index) => [idOf(row) ?? index, row]))
    const kept = next.map((row, index) => keepUnchanged(rows.get(idOf(row) ?? index), row))
    return kept.length === known.length && kept.every((row, index) => row === known[index]) ? known : kept
  }
  if (!isPlain(known) || !isPlain(next)) return next
  const names = Object.keys(next)
  const kept: Fields = {}
  for (const name of names) kept[name] = keepUnchanged(known[name], next[name])
  const isSame =
    names.length === Object.keys(known).length &&
    names.every((name) => Object.hasOwn(known, name) && kept[name] === known[name])
  return isSame ? known : kept
}

const idOf = (row: unknown) => (isPlain(row) && typeof row.id === 'string' ? row.id : undefined)
