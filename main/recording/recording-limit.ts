import type { Clock } from '../clock.ts'

const longest = 4 * 60 * 60_000
const warningTime = 5 * 60_000

/** Ends a recording that has run for four hours, pauses included, and warns five minutes before. */
export function createRecordingLimit(
  clock: Clock,
  { changed, end }: { changed: () => void; end: () => void },
) {
  let stopCounting = () => {}

  const limit = {
    /** Empty until it applies. */
    warning: '',
    begin() {
      const deadline = clock.uptime() + longest
      stopCounting = clock.every(1_000, () => {
        const left = deadline - clock.uptime()
        if (left <= 0) {
          limit.clear()
          return end()
        }
        if (left > warningTime || limit.warning) return
        limit.warning = 'Recording will stop automatically at the four-hour limit in less than five minutes.'
        changed()
      })
    },
    clear() {
      stopCounting()
      limit.warning = ''
    },
  }
  return limit
}
