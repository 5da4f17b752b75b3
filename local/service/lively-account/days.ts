const day = 86_400_000

/** Times of a story that always plays around today. */
export function createDays(now: number) {
  function at(date: Date, time: string) {
    const [hours = 0, minutes = 0] = time.split(':').map(Number)
    const moment = new Date(date)
    moment.setHours(hours, minutes, 0, 0)
    return moment.getTime()
  }

  /** The working day that lies so many of them ahead of today, or behind it. */
  function workday(offset: number) {
    const date = new Date(now)
    const step = Math.sign(offset)
    for (let left = Math.abs(offset); left > 0; ) {
      date.setDate(date.getDate() + step)
      if (date.getDay() % 6 !== 0) left--
    }
    return date
  }

  return {
    now,
    minutesAgo: (minutes: number) => now - minutes * 60_000,
    on: (offset: number, time: string) => at(workday(offset), time),
    daysAgo: (days: number, time: string) => at(new Date(now - days * day), time),
    /** YYYY-MM-DD */
    dueOn(offset: number) {
      const date = workday(offset)
      const pad = (part: number) => String(part).padStart(2, '0')
      return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
    },
  }
}

export type Days = ReturnType<typeof createDays>

export const iso = (time: number) => new Date(time).toISOString()
