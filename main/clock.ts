/** Time, for whatever waits or measures. Tests hand in one that they set. */
export type Clock = {
  /** Milliseconds since 1970. */
  now: () => number
  /** Each returns the way to call it off. Neither keeps the process alive. */
  after: (milliseconds: number, action: () => void) => () => void
  every: (milliseconds: number, action: () => void) => () => void
}

export const systemClock: Clock = {
  now: Date.now,
  after(milliseconds, action) {
    const timer = setTimeout(action, milliseconds)
    timer.unref()
    return () => clearTimeout(timer)
  },
  every(milliseconds, action) {
    const timer = setInterval(action, milliseconds)
    timer.unref()
    return () => clearInterval(timer)
  },
}
