import { urlPlatform } from '#common/meeting-hosts.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { DetectedCall } from '../equipment/meeting-detection.ts'
import { only } from './meeting-windows.ts'

const tolerance = 10 * 60_000
const shortestTitle = 4

const meetCode = /\b[a-z]{3}-[a-z]{4}-[a-z]{3}\b/i
const zoomNumber = /meeting id:\s*([\d -]{9,})/i
const zoomLink = /\/(?:j|wc)\/(\d+)/

/** The address that the call's window names: a Meet code, or a Zoom meeting's number. */
export function addressOf({ platform, windowTitle }: DetectedCall) {
  if (platform === 'google_meet') return meetCode.exec(windowTitle)?.[0].toLowerCase()
  if (platform === 'zoom') return zoomNumber.exec(windowTitle)?.[1]?.replace(/\D/g, '')
  return undefined
}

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

  const address = addressOf(call)
  if (address) {
    const isThere = ({ meetingUrl = '' }: CalendarEvent) =>
      platform === 'zoom'
        ? zoomLink.exec(meetingUrl)?.[1] === address
        : meetingUrl.toLowerCase().includes(address)
    return only(nearby.filter(isThere))
  }

  const named = nearby.filter(({ title }) => {
    const name = title.trim().toLowerCase()
    return name.length >= shortestTitle && windowTitle.toLowerCase().includes(name)
  })
  return only(named) ?? (allowTimeOnly ? only(nearby) : undefined)
}
