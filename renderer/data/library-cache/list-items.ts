type Fields = Record<string, unknown>

function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

const idOf = (row: unknown) => (isRecord(row) ? row.id : undefined)

/**
 * A cached value without the row `id`: a list, pages of lists, or a record with action items, each also inside the
 * others. Everything else stays as it is.
 */
export function removeListItem(data: unknown, id: string): unknown {
  if (Array.isArray(data)) {
    return data.filter((row) => idOf(row) !== id).map((row) => removeListItem(row, id))
  }
  if (!isRecord(data)) return data
  if (Array.isArray(data.pages)) {
    return { ...data, pages: data.pages.map((page) => removeListItem(page, id)) }
  }
  if (Array.isArray(data.action_items)) {
    return { ...data, action_items: removeListItem(data.action_items, id) }
  }
  return data
}

/** Puts the row `id` back to where it was in `before`, among the rows that are there now. */
export function restoreListItem(data: unknown, before: unknown, id: string): unknown {
  if (Array.isArray(data) && Array.isArray(before)) return restoreRow(data, before, id)
  if (!isRecord(data) || !isRecord(before)) return data
  if (Array.isArray(data.pages) && Array.isArray(before.pages)) {
    const pagesBefore: unknown[] = before.pages
    return { ...data, pages: data.pages.map((page, index) => restoreListItem(page, pagesBefore[index], id)) }
  }
  if (Array.isArray(data.action_items)) {
    return { ...data, action_items: restoreListItem(data.action_items, before.action_items, id) }
  }
  return data
}

function restoreRow(data: unknown[], before: unknown[], id: string) {
  const rowsBefore = new Map(before.map((row) => [idOf(row), row]))
  const rows = data.map((row) => restoreListItem(row, rowsBefore.get(idOf(row)), id))
  const ids = rows.map(idOf)
  if (!rowsBefore.has(id) || ids.includes(id)) return rows
  const followers = before.slice(before.findIndex((row) => idOf(row) === id) + 1).map(idOf)
  const next = followers.find((follower) => ids.includes(follower))
  return rows.toSpliced(next === undefined ? rows.length : ids.indexOf(next), 0, rowsBefore.get(id))
}
