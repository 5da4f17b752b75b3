import { deviceMemory } from '#renderer/data/device-memory.ts'
import type { DraftEntry } from './inline-drafts.ts'

const memoryOf = (key: string) => deviceMemory<{ text: string; base: string }>(`unsaved:${key}`)

/** Keeps what is typed and not yet saved, for when the page or the computer goes away. */
export function keepOnDevice(key: string, { state: { text, base }, savesItself }: DraftEntry) {
  if (savesItself && text !== base) memoryOf(key).write({ text, base })
  else memoryOf(key).forget()
}

export const draftOnDevice = (key: string) => memoryOf(key).read()
