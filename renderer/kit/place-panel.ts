const margin = 8

/** Puts a panel at a point of the window, or as near to it as the whole panel has room. */
export function placePanel({ offsetWidth, offsetHeight, style }: HTMLElement, x: number, y: number) {
  style.left = `${keepInside(x, offsetWidth, innerWidth)}px`
  style.top = `${keepInside(y, offsetHeight, innerHeight)}px`
}

const keepInside = (wish: number, size: number, room: number) =>
  Math.max(margin, Math.min(wish, room - size - margin))
