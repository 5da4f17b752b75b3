import { isZoomedIn } from './phone/is-zoomed-in.ts'

/** Enough of a list that goes on to choose from it */
const enoughHeight = 320

export type PlaceWishes = {
  /** The side that it takes if there is room. */
  side?: 'above' | 'below'
  /** What of it is in line with the anchor. */
  align?: 'start' | 'center' | 'end'
  distance?: number
  /** Left free towards the window's edges. */
  margin?: number
}

/**
 * Puts whatever floats beside its anchor: a control, a word's edges, or a point (`new DOMRect(x, y)`). It stays inside
 * the window and above a phone's keyboard. Placed again, it keeps its side as long as it fits there. `--room` tells its
 * styles how high it may become.
 */
export function placeBeside(
  floating: HTMLElement,
  anchor: Element | Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>,
  { side = 'below', align = 'start', distance = 6, margin = 16 }: PlaceWishes = {},
) {
  const { left, right, top, bottom } = anchor instanceof Element ? anchor.getBoundingClientRect() : anchor
  const { offsetWidth: width, offsetHeight: wishedHeight, style } = floating
  const { offsetTop = 0, height: visibleHeight = innerHeight } = visualViewport ?? {}
  const highest = offsetTop + margin
  const lowest = offsetTop + visibleHeight - margin
  // The keyboard may have come up over the anchor, or moved it out of view above.
  const room = {
    above: Math.min(top - distance, lowest) - highest,
    below: lowest - Math.max(bottom + distance, highest),
  }

  const other = side === 'below' ? 'above' : 'below'
  // Heights come rounded. What was cut to its room, as above a keyboard, may need more.
  const isCut = wishedHeight > Number.parseFloat(style.getPropertyValue('--room')) - 1
  const hasRoom = room[side] >= Math.min(isCut ? enoughHeight : wishedHeight, enoughHeight, room[other])
  const previous = style.top && (style.top === 'auto' ? 'above' : 'below')
  const staysThere = previous && room[previous] > wishedHeight - 1
  const taken = staysThere ? previous : hasRoom ? side : other

  const start = { start: left, center: (left + right - width) / 2, end: right - width }[align]
  style.left = `${Math.max(margin, Math.min(start, innerWidth - width - margin))}px`
  style.setProperty('--room', `${room[taken]}px`)

  // Where neither side has room, it covers the anchor.
  const height = floating.offsetHeight
  const isBelow = taken === 'below'
  style.top = isBelow ? `${Math.max(highest, Math.min(bottom + distance, lowest - height))}px` : 'auto'
  style.bottom = isBelow
    ? 'auto'
    : `${innerHeight - Math.min(lowest, Math.max(top - distance, highest + height))}px`
}

/**
 * Has `floating` placed anew whenever a phone's keyboard comes or goes. Most leave the window as it is, and iPhones then
 * move what is seen of it. Whoever zooms in looks closer at what stands there.
 */
export function followKeyboard(floating: HTMLElement, place: () => void, signal: AbortSignal) {
  const follow = () => {
    if (isZoomedIn()) return
    // The other side may have more room now.
    floating.style.top = ''
    place()
  }
  visualViewport?.addEventListener('resize', follow, { signal })
  visualViewport?.addEventListener('scroll', follow, { signal })
}
