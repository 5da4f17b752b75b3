import { deviceMemory } from '#renderer/data/device-memory.ts'
import type { DraftEntry } from './inline-drafts.ts'

const memoryOf = (key: string) => deviceMemory<{ text: string; base: string }>(`unsaved:${key}`)

/** The fields whose text there is this page's, or was taken over by it. */
const own = new Set<string>()

/** Keeps what is typed and not yet saved, for when the page or the computer goes away. */
export function keepOnDevice(key: string, { state: { text, base }, savesItself }: DraftEntry) {
  const memory = memoryOf(key)
  // Perhaps all that is left of what was written in another tab.
  if (!own.has(key) && memory.read()) return
  if (savesItself && text !== base) {
    own.add(key)
    memory.write({ text, base })
  } else {
    own.delete(key)
    memory.forget()
  }
}

export function draftOnDevice(key: string) {
  const left = memoryOf(key).read()
  if (left) own.add(key)
  return left
}
