import { inLocale } from '#renderer/kit/dates.ts'

/* Times as calendars write them, and days as people count them: from one local midnight to the next */

/** A calendar's time. Ten characters are a day of its own, which begins at midnight wherever it is read. */
export function date(value: string) {
  return new Date(value.length === 10 ? `${value}T00:00` : value)
}

/** "3:30 PM" */
export function time(value: string) {
  return inLocale(date(value), { hour: 'numeric', minute: '2-digit' })
}

/** Tells days apart, and nothing more. */
export function dayKey(day: Date) {
  return `${day.getFullYear()}-${day.getMonth()}-${day.getDate()}`
}

/** The midnight so many days after the one that `day` began with. Not every day has 24 hours. */
export function dayAfter(day: Date, days: number) {
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + days)
}

export function daysBetween(one: Date, other: Date) {
  const count = (day: Date) => Date.UTC(day.getFullYear(), day.getMonth(), day.getDate()) / 86_400_000
  return count(other) - count(one)
}
