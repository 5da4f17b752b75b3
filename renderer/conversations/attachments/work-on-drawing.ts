import { deviceMemory } from '#renderer/data/device-memory.ts'
import { createSlots } from '#renderer/data/slots.ts'

/** One at a time, so that it is known over which the page hangs: the others there are harmless. */
const inTurn = createSlots(1)

/**
 * Opens or copies a drawing. No look at it finds every one that takes for ever. So one over which the page has ended twice
 * is left alone: its conversation would hang each time it is opened.
 */
export function workOnDrawing<Result>(path: string, work: () => Promise<Result>) {
  const { read, write, forget } = deviceMemory<number>(`unfinished-drawing:${path}`)
  return inTurn(async () => {
    const tries = read() ?? 0
    if (tries > 1) return null
    write(tries + 1)
    // A page that hangs doesn't hear that it is closed.
    addEventListener('pagehide', forget)
    try {
      // Some browsers keep what was written only once the page has a moment.
      await new Promise((resolve) => setTimeout(resolve))
      return await work()
    } finally {
      removeEventListener('pagehide', forget)
      forget()
    }
  })
}
