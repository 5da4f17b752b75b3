/**
 * Computes, from numbers alone and without touching the page, where the pieces of the phone's menu
 * go. Sizes are settled first, then the group's top, and last the commands, which depend on both.
 */
type Box = { x: number; y: number; width: number; height: number }
type Viewport = { width: number; height: number; topInset: number; bottomInset: number }

const gap = 12
const margin = 16
const reactionsHeight = 56

/**
 * Where the pressed message, the reactions above it and the commands below it stand on a phone. `top` is the group's;
 * `bubbleTop` and `commandTop` count from there.
 */
export function messageMenuLayout(bounds: Box, viewport: Viewport, commandsHeight: number, user: boolean) {
  const usableTop = viewport.topInset + gap
  const usableBottom = viewport.height - viewport.bottomInset - gap
  const width = Math.min(bounds.width, viewport.width - 2 * margin)
  const bubbleTop = reactionsHeight + gap
  // At most the usable height below the reactions, here 676 - 24 - 68 = 584 for a 3000px message,
  // and that limit never drops below 44.
  const previewHeight = Math.min(bounds.height, Math.max(44, usableBottom - usableTop - bubbleTop))
  const groupHeight = bubbleTop + previewHeight + gap + commandsHeight
  // Keeps the bubble where it was if the group fits there; otherwise the lower edge pushes it up,
  // and the upper edge wins over both.
  const top = Math.max(usableTop, Math.min(bounds.y - bubbleTop, usableBottom - groupHeight))
  const bubbleLeft = Math.max(margin, Math.min(bounds.x, viewport.width - width - margin))

  const alignWithBubble = (size: number) => {
    const left = user ? bubbleLeft + width - size : bubbleLeft
    return Math.max(margin, Math.min(left, viewport.width - size - margin))
  }
  const reactionWidth = Math.min(332, viewport.width - 2 * margin)
  const commandWidth = Math.min(260, viewport.width - 2 * margin)

  return {
    top,
    bubbleLeft,
    width,
    previewHeight,
    reactionWidth,
    commandWidth,
    reactionLeft: alignWithBubble(reactionWidth),
    commandLeft: alignWithBubble(commandWidth),
    bubbleTop,
    commandTop: Math.min(bubbleTop + previewHeight + gap, usableBottom - top - commandsHeight),
  }
}
