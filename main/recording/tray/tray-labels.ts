/*
 * Turns calendar events into what the tray shows: the list for today, and a text for the next
 * meeting beside the icon and in its tooltip. Titles are put on one line and shortened by visible
 * characters. The current time is passed in, so the view depends on its arguments and the chosen
 * language alone.
 */
import type { CalendarEvent } from '#common/records/calendar.ts'
import { getLocale, t } from '../../texts.ts'

const minute = 60_000
/** The next meeting shows beside the icon from an hour before it. */
const soon = 60 * minute
/**
 * In visible characters, with the ellipsis counted in; the time that follows the title comes on
 * top.
 */
const besideIcon = 16

const onOneLine = (text: string) => text.replace(/[\r\n\t]+/g, ' ').trim()

/** Fits a text into a menu, without cutting a character in two. */
export function trayMenuLabel(text: string, limit = 44) {
  const line = onOneLine(text)
  const clusters = Array.from(new Intl.Segmenter().segment(line), ({ segment }) => segment)
  // One place is kept for the ellipsis, so a cut text has at most `limit` characters. Trimming
  // avoids a space before it.
  return clusters.length > limit
    ? `${clusters
        .slice(0, limit - 1)
        .join('')
        .trimEnd()}…`
    : line
}

const cleanTitle = (title: string) => onOneLine(title) || t('Untitled event')

/** `duration` is in seconds. */
function trayMeetingLabel({ title, start, duration }: { title: string; start: number; duration: number }) {
  const clock = new Intl.DateTimeFormat(getLocale(), { hour: 'numeric', minute: '2-digit' })
  // Without a positive duration only the start is named. A missing end, or one before the start,
  // comes here as 0.
  const times = [start, ...(duration > 0 ? [start + duration * 1_000] : [])]
  return trayMenuLabel(`${times.map((time) => clock.format(time)).join(' – ')} · ${title}`)
}

export function trayCalendarLabel({ title, start, end }: CalendarEvent) {
  const begins = Date.parse(start)
  const duration = end ? Math.max(0, (Date.parse(end) - begins) / 1_000) : 0
  return trayMeetingLabel({ title: cleanTitle(title), start: begins, duration })
}

/** Where a click on the event leads: only to the web, because other addresses could start any program. */
export function trayEventUrl({ meetingUrl, eventUrl }: CalendarEvent) {
  const addresses = [meetingUrl, eventUrl].map((address) => (address ? URL.parse(address) : null))
  // The meeting's address goes first; the event's own is used when that one is missing, unreadable
  // or of another scheme.
  return addresses.find((url) => url?.protocol === 'https:' || url?.protocol === 'http:')?.href
}

/**
 * An event without an end is over the moment it starts.
 */
export const endOf = ({ start, end }: CalendarEvent) => Date.parse(end || start)

/** What the tray says of the user's day. */
export function trayCalendarView(events: readonly CalendarEvent[], now: number) {
  const timed = events
    .filter(({ allDay, start }) => !allDay && !Number.isNaN(Date.parse(start)))
    .sort((one, other) => Date.parse(one.start) - Date.parse(other.start))
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  // Goes by the calendar instead of adding 24 hours, since a day on which the clocks change has 23
  // or 25.
  const nextMidnight = new Date(midnight).setDate(new Date(midnight).getDate() + 1)
  const today = timed.filter((event) => Date.parse(event.start) < nextMidnight && endOf(event) >= midnight)
  // The list is sorted by start, so a meeting still going on comes before one that is about to
  // begin.
  const next = timed.find((event) => endOf(event) > now && Date.parse(event.start) <= now + soon)
  if (!next) return { today, title: '', tooltip: '' }

  const wait = Date.parse(next.start) - now
  // Rounds up and never says 0: 90 seconds are 2 minutes, 10 seconds are 1.
  const minutes = (time: number) => Math.max(1, Math.ceil(time / minute))
  const withTime = (title: string) =>
    wait > 0
      ? t('{{v0}} · in {{v1}}m', { v0: title, v1: minutes(wait) })
      : t('{{v0}} ({{v1}}m left)', { v0: title, v1: minutes(endOf(next) - now) })
  const title = cleanTitle(next.title)
  return { today, title: withTime(trayMenuLabel(title, besideIcon)), tooltip: withTime(title) }
}
