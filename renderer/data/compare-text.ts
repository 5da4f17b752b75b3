/** Sorts ids, and dates as the service writes them, the same way in every language. */
export function compareText(one: string, other: string) {
  return one < other ? -1 : Number(one > other)
}
