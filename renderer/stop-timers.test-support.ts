import { onTestFinished, vi } from 'vitest'

/**
 * From here on, what the page does later waits for the test, however slow the computer is: until `vi.useRealTimers()`.
 * `options` can name other timers, and the time.
 */
export function stopTimers(options: Parameters<typeof vi.useFakeTimers>[0] = {}) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldClearNativeTimers: true, ...options })
  // Vitest moves stopped timers on by itself while it clicks, types or polls: by as long as that takes.
  const hidden = vi.spyOn(vi, 'isFakeTimers').mockReturnValue(false)
  onTestFinished(() => {
    hidden.mockRestore()
    vi.useRealTimers()
  })
}
