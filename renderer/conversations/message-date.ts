import { getLocale, t } from '#renderer/data/texts.ts'

/** When a message was sent, as a conversation's separators say it: "Yesterday 9:05 PM". */
export function messageDate(value: string) {
  const date = new Date(value)
  const time = date.toLocaleTimeString(getLocale(), { hour: 'numeric', minute: '2-digit' })
  return `${dayLabel(date)} ${time}`
}

function dayLabel(date: Date) {
  const today = new Date()
  // By the calendar: the day before may have 23 or 25 hours.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1)
  if (isSameDay(date, today)) return t('Today')
  if (isSameDay(date, yesterday)) return t('Yesterday')
  const year = date.getFullYear() === today.getFullYear() ? undefined : 'numeric'
  return date.toLocaleDateString(getLocale(), { month: 'short', day: 'numeric', year })
}

/** Whether both fall on one day of the local calendar. */
export function isSameDay(a: Date, b: Date) {
  return a.toDateString() === b.toDateString()
}
