import { vi } from 'vitest'

/** From here on, what the page does later waits for the test, however slow the computer is: until `vi.useRealTimers()`. */
export function stopTimers() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldClearNativeTimers: true })
}
