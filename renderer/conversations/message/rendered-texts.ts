import type { ReactElement } from 'react'

/** Characters of text, about a dozen conversations. What was made of them takes some twenty times as much. */
const roomFor = 300_000

/** Keeps what was made of the texts shown last, so that a conversation that is opened again needn't be read again. */
export function createRenderedTexts(render: (text: string) => ReactElement, room = roomFor) {
  /** The text shown last comes last. */
  const known = new Map<string, ReactElement>()
  let taken = 0

  return (text: string) => {
    const element = known.get(text) ?? render(text)
    if (known.delete(text)) taken -= text.length
    known.set(text, element)
    taken += text.length
    for (const oldest of known.keys()) {
      if (taken <= room) break
      known.delete(oldest)
      taken -= oldest.length
    }
    return element
  }
}
