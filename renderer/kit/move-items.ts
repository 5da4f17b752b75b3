/** Where the items stand that can be seen, or nearly so. */
export type Places = { items: Element[]; seen: Map<HTMLElement, DOMRect> }

const timing = { duration: 300, easing: 'cubic-bezier(.22,1,.36,1)' }
const open = { opacity: 1, clipPath: 'inset(0)' }
const shut = { opacity: 0, clipPath: 'inset(0 0 100% 0)' }

const running = new WeakMap<Element, Animation>()
const leaving = new WeakSet<Element>()

/** The items as they stand now. Those a screen away may be on their way into view. */
export function placesOf(list: HTMLElement): Places {
  const items = [...list.children].filter((item) => !leaving.has(item))
  const seen = new Map<HTMLElement, DOMRect>()
  for (const item of items) {
    const place = item.getBoundingClientRect()
    if (place.top > 2 * innerHeight) break
    if (item instanceof HTMLElement && place.height > 0 && place.bottom > -innerHeight) seen.set(item, place)
  }
  return { items, seen }
}

/** Shows what has changed since: who has come opens, who has gone shuts, and all others slide to their new place. */
export function moveItems(list: HTMLElement, before: Places) {
  for (const item of before.seen.keys()) if (item.parentNode === list) running.get(item)?.cancel()
  const now = placesOf(list)
  for (const [item, place] of before.seen) {
    if (!item.isConnected) leave(list, item, place, before.items)
  }
  const known = new Set(before.items)
  for (const [item, place] of now.seen) {
    const last = before.seen.get(item)
    if (last) slide(item, last, place)
    else if (!known.has(item)) play(item, [shut, open])
  }
}

function play(item: HTMLElement, frames: Keyframe[]) {
  const animation = item.animate(frames, timing)
  running.set(item, animation)
  return animation
}

function slide(item: HTMLElement, from: DOMRect, to: DOMRect) {
  const [x, y] = [from.left - to.left, from.top - to.top]
  const frame: Keyframe = { transform: `translate(${x}px, ${y}px)` }
  if (Math.round(from.width) !== Math.round(to.width)) frame.width = `${from.width}px`
  if (Math.round(from.height) !== Math.round(to.height)) frame.height = `${from.height}px`
  if (x || y || frame.width || frame.height) play(item, [frame, {}])
}

/** What has left the page comes back for a moment, to be seen but not to be pressed, focused or read aloud. */
function leave(list: HTMLElement, item: HTMLElement, place: DOMRect, order: Element[]) {
  const edge = list.getBoundingClientRect()
  leaving.add(item)
  item.inert = true
  item.ariaHidden = 'true'
  Object.assign(item.style, {
    position: 'absolute',
    insetInline: 'auto',
    top: `${place.top - edge.top - list.clientTop + list.scrollTop}px`,
    left: `${place.left - edge.left - list.clientLeft + list.scrollLeft}px`,
    width: `${place.width}px`,
    height: `${place.height}px`,
    margin: '0',
  })
  const next = order.slice(order.indexOf(item) + 1).find((other) => other.parentNode === list)
  list.insertBefore(item, next ?? null)
  const animation = item.animate([open, shut], { ...timing, fill: 'forwards' })
  animation.onfinish = () => item.remove()
}
