import type { DraftEntry } from './inline-drafts.ts'

const nameOf = (key: string) => `unsaved:${key}`

/** Keeps what is typed and not yet saved, for when the page or the computer goes away. */
export function keepOnDevice(key: string, { state: { text, base }, savesItself }: DraftEntry) {
  try {
    if (savesItself && text !== base) localStorage.setItem(nameOf(key), JSON.stringify({ text, base }))
    else localStorage.removeItem(nameOf(key))
  } catch {
    // Blocked or full: the page still has it.
  }
}

export function draftOnDevice(key: string): { text: string; base: string } | undefined {
  try {
    return JSON.parse(localStorage.getItem(nameOf(key)) ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}
