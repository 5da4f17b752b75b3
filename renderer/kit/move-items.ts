/** Where a list stands, and those of its items that can be seen or may be on their way into view. */
export type Places = { edge: DOMRect; items: Element[]; seen: Map<HTMLElement, DOMRect> }

const timing = { duration: 300, easing: 'cubic-bezier(.22,1,.36,1)' }
/** Shadows and highlights reach beyond an item. */
const open = { opacity: 1, clipPath: 'inset(-16px)' }
const shut = { opacity: 0, clipPath: 'inset(-16px -16px 100%)' }

const moving = new WeakMap<Element, Animation[]>()
const growing = new WeakMap<Element, Animation[]>()
const leaving = new WeakSet<Element>()

/** The items as they stand now. */
export function placesOf(list: HTMLElement): Places {
  const items = [...list.children].filter((item) => !leaving.has(item))
  const seen = new Map<HTMLElement, DOMRect>()
  for (const item of items) {
    const place = item.getBoundingClientRect()
    if (place.top > 2 * innerHeight) break
    if (item instanceof HTMLElement && place.height > 0) seen.set(item, place)
  }
  return { edge: list.getBoundingClientRect(), items, seen }
}

/**
 * Shows what has changed since: who has come opens, who has gone shuts, and all others slide to their new place. The list
 * grows and shrinks with them, so that nothing jumps that stands below it.
 */
export function moveItems(list: HTMLElement, before: Places) {
  const known = new Set(before.items)
  const come = [...list.children].filter((item) => !known.has(item) && !leaving.has(item))
  const gone = before.items.filter((item) => !item.isConnected)
  // Nobody could follow more with their eyes. And whoever looks past the list's end sees none of them.
  if (come.length + gone.length > 40 || before.edge.bottom < 0) return

  const stayed = [...before.seen].filter(([item]) => item.parentNode === list)
  const former = [growing.get(list), ...stayed.map(([item]) => moving.get(item))]
  for (const animation of former.flat()) animation?.cancel()

  const { gridTemplateColumns, rowGap } = getComputedStyle(list)
  const isSideBySide = gridTemplateColumns.includes(' ')
  const gap = Number.parseFloat(rowGap) || 0

  for (const [item, place] of before.seen) {
    if (item.isConnected || place.top > innerHeight) continue
    if (isSideBySide) layOver(list, item, place, before.edge)
    const order = before.items.slice(before.items.indexOf(item) + 1)
    list.insertBefore(item, order.find((other) => other.parentNode === list) ?? null)
    leave(item, place.height, gap)
  }

  const now = placesOf(list)
  if (isSideBySide) growing.set(list, resize(list, before.edge, now.edge))
  const end = now.items.at(-1)?.getBoundingClientRect().bottom ?? 0
  const isEndInView = end < innerHeight && end <= now.edge.bottom
  for (const [item, place] of now.seen) {
    if (known.has(item) || place.top > innerHeight) continue
    // Where a list runs out of view, room that is still to come would show for a moment what belongs further down.
    const makesRoom = !isSideBySide && (isEndInView || place.top < 0)
    const room = makesRoom && { marginBlockEnd: `${-place.height - gap}px` }
    item.animate([{ ...shut, ...room }, open], timing)
  }

  for (const [item, place] of stayed) moving.set(item, resize(item, place, now.seen.get(item)))
  const edge = list.getBoundingClientRect()
  const places = stayed.map(([item, from]) => ({ item, from, to: item.getBoundingClientRect() }))
  for (const { item, from, to } of places) {
    const x = from.left - before.edge.left - (to.left - edge.left)
    const y = from.top - before.edge.top - (to.top - edge.top)
    if (Math.hypot(x, y) < 0.5) continue
    moving.get(item)?.push(item.animate({ transform: [`translate(${x}px, ${y}px)`, 'none'] }, timing))
  }
}

function resize(item: HTMLElement, from: DOMRect, to = from) {
  const sides = (['width', 'height'] as const).filter((side) => Math.abs(from[side] - to[side]) >= 0.5)
  return sides.map((side) => item.animate({ [side]: [`${from[side]}px`, `${to[side]}px`] }, timing))
}

/** What has left the page is back for a moment, to be seen but not to be pressed, focused or read aloud. */
function leave(item: HTMLElement, height: number, gap: number) {
  leaving.add(item)
  item.inert = true
  item.ariaHidden = 'true'
  item.style.minHeight = '0'
  item.style.overflowY = 'clip'
  // Not only out of sight: a list that is scrolled to its end would jump once the item is gone.
  const end = { opacity: 0, height: 0, paddingBlock: 0, borderBlockWidth: 0, marginBlock: `0 ${-gap}px` }
  const animation = item.animate([{ height: `${height}px` }, end], { ...timing, fill: 'forwards' })
  animation.onfinish = () => item.remove()
}

/** Puts an item where it stood, whatever has taken its place there. */
function layOver(list: HTMLElement, item: HTMLElement, place: DOMRect, edge: DOMRect) {
  Object.assign(item.style, {
    position: 'absolute',
    insetInline: 'auto',
    top: `${place.top - edge.top - list.clientTop + list.scrollTop}px`,
    left: `${place.left - edge.left - list.clientLeft + list.scrollLeft}px`,
    width: `${place.width}px`,
    height: `${place.height}px`,
    margin: '0',
  })
}
