import { urlPlatform } from '#common/meeting-hosts.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { DetectedCall } from '../equipment/meeting-detection.ts'
import { only } from './meeting-windows.ts'

const tolerance = 10 * 60_000
const shortestTitle = 4

const meetCode = /\b[a-z]{3}-[a-z]{4}-[a-z]{3}\b/i
const zoomNumber = /meeting id:\s*([\d -]{9,})/i
const zoomLink = /\/(?:j|wc)\/(\d+)/

/** The event that the call belongs to: named in the window's title or, failing that, the only one at this time. */
export function matchingCalendarEvent(
  call: DetectedCall | null,
  events: readonly CalendarEvent[],
  now = Date.now(),
  allowTimeOnly = true,
): CalendarEvent | undefined {
  if (!call) return undefined
  const { platform, windowTitle } = call
  const nearby = events.filter(
    ({ allDay, start, end, meetingUrl }) =>
      !allDay &&
      Date.parse(start) <= now + tolerance &&
      Date.parse(end || start) >= now - tolerance &&
      urlPlatform(meetingUrl) === platform,
  )

  const code = platform === 'google_meet' && meetCode.exec(windowTitle)?.[0].toLowerCase()
  if (code) return only(nearby.filter(({ meetingUrl }) => meetingUrl?.toLowerCase().includes(code)))

  const number = platform === 'zoom' && zoomNumber.exec(windowTitle)?.[1]?.replace(/\D/g, '')
  if (number) return only(nearby.filter(({ meetingUrl = '' }) => zoomLink.exec(meetingUrl)?.[1] === number))

  const named = nearby.filter(({ title }) => {
    const name = title.trim().toLowerCase()
    return name.length >= shortestTitle && windowTitle.toLowerCase().includes(name)
  })
  return only(named) ?? (allowTimeOnly ? only(nearby) : undefined)
}

/**
 * Whether the app of a call is in another meeting of the calendar by now. Another title alone doesn't tell: breakout
 * rooms, the list of participants or a browser's own words change it as well.
 */
export function isNextMeeting(
  known: DetectedCall,
  seen: DetectedCall,
  events: readonly CalendarEvent[],
  now: number,
) {
  const [before, after] = [known, seen].map((call) => matchingCalendarEvent(call, events, now, false))
  return known.key === seen.key && before !== undefined && after !== undefined && before !== after
}
