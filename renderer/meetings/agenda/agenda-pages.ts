import type { CalendarEvent } from '#common/records/calendar.ts'
import { matchesMeeting } from '../rules/library-search.ts'
import { date, dayAfter, dayKey, daysBetween } from './calendar-time.ts'

/* Which events stand on which page of the agenda */

/** The calendar is read in blocks of so many days, counted from today. */
export const blockDays = 7

export type AgendaDay = {
  date: Date
  isToday: boolean
  events: readonly CalendarEvent[]
  /** How many show before "Show all". */
  limit: number
}

export type AgendaPage = {
  /** Days from today to the first that it may show; it names the page. */
  offset: number
  start: Date
  /** The calendar has something from here on. */
  hasEvents: boolean
  days: readonly AgendaDay[]
  /** The offset of the page after it. */
  next: number
}

type View = {
  now: Date
  searchQuery: string
  /** The phone's pages are all equally high: three days with one event each. */
  isPhone: boolean
}

/** Joins what several blocks say; an event that reaches into the next one stands in both. */
export function mergeCalendarEvents(ranges: readonly (readonly CalendarEvent[] | undefined)[]) {
  const merged = new Map<string, CalendarEvent>()
  for (const event of ranges.flatMap((events) => events ?? []))
    if (!merged.has(event.id)) merged.set(event.id, event)
  return [...merged.values()]
}

/** Where the page after the one shown begins. */
function nextAgendaOffset(start: Date, shownDays: readonly Date[], hasEvents: boolean, offset: number) {
  if (!hasEvents) return offset + blockDays
  return offset + Math.max(1, daysBetween(start, shownDays.at(-1) ?? start) + 1)
}

/** The page that begins `offset` days from today. A search shows all that it finds on one. */
export function agendaPage(offset: number, known: readonly CalendarEvent[], view: View): AgendaPage {
  const start = dayAfter(view.now, offset)
  const events = known
    .filter((event) => isAhead(event, view.now) && (!offset || date(event.start) >= start))
    .filter((event) => matchesMeeting(view.searchQuery, event))
    .sort((one, other) => date(one.start).getTime() - date(other.start).getTime())
  const hasEvents = events.length > 0
  const all = agendaDays(events, start, view)
  const days = view.searchQuery.trim() ? all : firstPage(all, view.isPhone)
  const shownDays = days.map(({ date }) => date)
  return { offset, start, hasEvents, days, next: nextAgendaOffset(start, shownDays, hasEvents, offset) }
}

function hasEnded({ start, end }: CalendarEvent, now: Date) {
  return date(end ?? start) <= now
}

function isAhead(event: CalendarEvent, now: Date) {
  return !event.allDay && !Number.isNaN(date(event.start).getTime()) && !hasEnded(event, now)
}

/** Every day with an event, and today in any case. */
function agendaDays(events: readonly CalendarEvent[], start: Date, { now, isPhone }: View): AgendaDay[] {
  const today = dayKey(now)
  const days = Map.groupBy(events, (event) => dayKey(date(event.start)))
  // What began yesterday and goes on stands before today.
  if (!days.size || dayKey(start) === today) days.set(dayKey(start), days.get(dayKey(start)) ?? [])
  return [...days]
    .map(([key, events]) => {
      const isToday = key === today
      const day = events[0] ? dayAfter(date(events[0].start), 0) : start
      return { date: day, isToday, events, limit: isPhone ? 1 : isToday ? 3 : 2 }
    })
    .sort((one, other) => one.date.getTime() - other.date.getTime())
}

const pageHeight = 532
export const phoneDays = 3

/** As many days as fit: by their height in pixels, and by how much a glance takes in. */
function firstPage(days: readonly AgendaDay[], isPhone: boolean) {
  const mostEvents = isPhone ? 4 : 7
  const mostDays = isPhone ? phoneDays : days.length
  let height = 0
  let events = 0
  const end = days.findIndex((day, index) => {
    const visible = Math.min(day.events.length, day.limit)
    height += 76 + 53 * Math.max(0, visible - 1)
    events += visible
    return index > 0 && (height > pageHeight || events > mostEvents || index === mostDays)
  })
  return end < 0 ? days : days.slice(0, end)
}
