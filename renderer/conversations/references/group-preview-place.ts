export type GroupPreviewPlace = {
  left: number
  /** Of the room for the preview, which is 280 px high. */
  top: number
  /** The preview stands at the lower end of its room, on the chip. */
  isAbove: boolean
}

type Chip = Pick<DOMRect, 'left' | 'top' | 'bottom'>

/** Where a group's preview fits: above its chip if there is room, else below. */
export function groupPreviewPlace(
  { left, top, bottom }: Chip,
  { innerWidth, innerHeight }: { innerWidth: number; innerHeight: number },
): GroupPreviewPlace {
  const isAbove = top >= 290
  return {
    left: Math.max(8, Math.min(left, innerWidth - 336)),
    top: isAbove ? top - 280 : Math.min(bottom, innerHeight - 288),
    isAbove,
  }
}
