import type { Clock } from './clock.ts'

/** A clock that stands still until the test lets time pass. */
export function createPlayedClock(start = Date.parse('2026-05-04T09:00:00Z')) {
  type Timer = { at: number; every?: number; action: () => void }
  let uptime = 0
  let launch = start
  const timers = new Set<Timer>()

  function add(timer: Timer) {
    timers.add(timer)
    return () => {
      timers.delete(timer)
    }
  }

  return {
    now: () => launch + uptime,
    uptime: () => uptime,
    after: (milliseconds, action) => add({ at: uptime + milliseconds, action }),
    every: (milliseconds, action) => add({ at: uptime + milliseconds, every: milliseconds, action }),
    /** Runs what is due meanwhile, each at its time. */
    pass(milliseconds: number) {
      const end = uptime + milliseconds
      for (;;) {
        const [next] = [...timers].filter(({ at }) => at <= end).sort((one, other) => one.at - other.at)
        if (!next) break
        uptime = next.at
        if (next.every) next.at += next.every
        else timers.delete(next)
        next.action()
      }
      uptime = end
    },
    /** Somebody sets the clock to another time. What waits isn't held up by that. */
    set(milliseconds: number) {
      launch += milliseconds
    },
  } satisfies Clock & Record<'pass' | 'set', (milliseconds: number) => void>
}
