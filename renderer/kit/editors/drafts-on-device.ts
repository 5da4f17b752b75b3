import { deviceMemory, namesOnDevice } from '#renderer/data/device-memory.ts'
import type { DraftEntry } from './inline-drafts.ts'

type Kept = {
  text: string
  base: string
  sent?: string
  /** Its page went before it was saved: nobody writes on there. */
  isLeft: boolean
}

const nameOf = (key: string) => `unsaved:${key}`
const memoryOf = (key: string) => deviceMemory<Kept>(nameOf(key))

/** The fields whose text there is this page's, or was taken over by it. */
const own = new Set<string>()

/** Keeps what is typed and not yet saved, for when the page or the computer goes away. */
export function keepOnDevice(
  key: string,
  { state: { text, base }, sent, savesItself }: DraftEntry,
  isLeft = false,
) {
  const memory = memoryOf(key)
  // Perhaps all that is left of what was written in another tab.
  if (!own.has(key) && memory.read()) return
  if (savesItself && text !== base) {
    own.add(key)
    memory.write({ text, base, sent, isLeft })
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

/** The fields that a page left unsaved when it went, among those whose keys begin like this. */
export const keysLeft = (beginning: string) =>
  namesOnDevice(nameOf(beginning))
    .map((name) => name.slice(nameOf('').length))
    .filter((key) => memoryOf(key).read()?.isLeft)
