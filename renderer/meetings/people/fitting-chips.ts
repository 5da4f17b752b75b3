type Room = {
  available: number
  gap: number
  /** What tells of the others needs. */
  reserve: number
}

/** How many chips of these widths stand in one line. */
export function fittingChips(widths: readonly number[], { available, gap, reserve }: Room) {
  const total = widths.reduce((sum, width) => sum + width, 0) + Math.max(0, widths.length - 1) * gap
  if (total <= available) return widths.length
  let used = -gap
  const firstTooMany = widths.findIndex((width) => {
    used += gap + width
    return used > Math.max(0, available - reserve - gap)
  })
  return firstTooMany < 0 ? widths.length : firstTooMany
}
