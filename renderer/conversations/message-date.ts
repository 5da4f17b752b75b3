import { t } from '#renderer/data/texts.ts'
import { inLocale } from '#renderer/kit/dates.ts'

const time = (date: Date) => inLocale(date, { hour: 'numeric', minute: '2-digit' })
const day = (date: Date) => inLocale(date, { month: 'short', day: 'numeric' })
const dayOfYear = (date: Date) => inLocale(date, { month: 'short', day: 'numeric', year: 'numeric' })

/** When a message was sent, as a conversation's separators say it: "Yesterday 9:05 PM". */
export function messageDate(value: string) {
  return `${messageDay(value)} ${time(new Date(value))}`
}

export function messageTime(value: string) {
  return time(new Date(value))
}

/** "Yesterday", "Dec 24", or with its year. */
export function messageDay(value: string) {
  const date = new Date(value)
  const today = new Date()
  // By the calendar: the day before may have 23 or 25 hours.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1)
  if (isSameDay(date, today)) return t('Today')
  if (isSameDay(date, yesterday)) return t('Yesterday')
  return date.getFullYear() === today.getFullYear() ? day(date) : dayOfYear(date)
}

/** Whether both fall on one day of the local calendar. */
export function isSameDay(a: Date, b: Date) {
  return a.toDateString() === b.toDateString()
}
