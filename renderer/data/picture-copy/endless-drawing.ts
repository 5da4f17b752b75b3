const mostRepeated = 50_000

/**
 * Whether a drawing shows its own parts so often that it would keep the page busy for hours. A few lines can hold
 * billions of shapes, and nothing but the page itself reads drawings.
 */
export function isEndlessDrawing(text: string) {
  const drawing = new DOMParser().parseFromString(text, 'image/svg+xml')
  const counts = new Map<Element, number>()

  function count(element: Element): number {
    const known = counts.get(element)
    if (known !== undefined) return known
    // For a part that shows itself
    counts.set(element, Number.POSITIVE_INFINITY)
    const parts = [...element.children, ...Array.from(element.attributes, named).flat()]
    const all = parts.reduce((sum, part) => sum + count(part), 1)
    counts.set(element, all)
    return all
  }

  /** Animations and patterns name parts as well. */
  function named({ value }: Attr) {
    const ids = Array.from(value.matchAll(/#([^\s;)"']+)/g), ([, id = '']) => decoded(id))
    return ids.map((id) => drawing.getElementById(id)).filter((part) => part !== null)
  }

  return count(drawing.documentElement) - drawing.querySelectorAll('*').length > mostRepeated
}

function decoded(id: string) {
  try {
    return decodeURIComponent(id)
  } catch {
    return id
  }
}
