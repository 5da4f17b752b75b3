import type { Rectangle } from 'electron'

export const usualRatio = 1.6

/** Where the remote screen lies over the window: in its middle, below the bar, as large as its shape allows. */
export function viewerBounds(
  [width, height]: readonly [number, number],
  aspectRatio: number,
  /** The step that the user does for the bot stands above it. */
  handoff: boolean,
): Rectangle {
  const inset = Math.round(0.05 * width)
  const top = handoff ? 112 : 52
  const available = Math.max(1, height - top - 8)
  const viewWidth = Math.max(1, Math.min(width - 2 * inset, Math.floor(available * aspectRatio)))
  return {
    x: Math.round((width - viewWidth) / 2),
    y: top,
    width: viewWidth,
    height: Math.max(1, Math.round(viewWidth / aspectRatio)),
  }
}
