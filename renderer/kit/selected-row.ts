/** The pointer selects the place that it is at, the keyboard one row, which has a key. */
export type SelectedRow = { index: number; key?: string }

/** Where the selection is by now: others may have come in above it, and the row itself may have gone. */
export function findSelected(keys: readonly string[], { index, key = '' }: SelectedRow) {
  const place = keys.indexOf(key)
  return Math.max(0, Math.min(place < 0 ? index : place, keys.length - 1))
}
