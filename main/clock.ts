/** Time, for whatever waits or measures. Tests hand in one that they set. */
export type Clock = {
  /** Milliseconds since 1970, for dates. Somebody may set the computer's clock at any moment. */
  now: () => number
  /** Milliseconds that the app has run, also while the computer slept: for how long something takes. */
  uptime: () => number
  /** Each returns the way to call it off. Neither keeps the process alive. */
  after: (milliseconds: number, action: () => void) => () => void
  every: (milliseconds: number, action: () => void) => () => void
}

export const systemClock: Clock = {
  now: Date.now,
  uptime: () => performance.now(),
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
