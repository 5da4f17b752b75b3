import type { MeetingPlatform } from '#bridge/contract.ts'
import { urlPlatform } from '#common/meeting-hosts.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { t } from '../../texts.ts'
import type { CapturedTitle, DetectedCall } from '../equipment/meeting-detection.ts'
import { matchingCalendarEvent } from './calendar-match.ts'

const longest = 240
const early = 5 * 60_000
const openEnd = 10 * 60_000

const browserName = / - (google chrome|microsoft edge|mozilla firefox|brave|chromium)$/i
/** What each app puts around a meeting's name, in the order in which it goes. */
const appNames: Partial<Record<MeetingPlatform | 'calendar', RegExp[]>> = {
  google_meet: [/^meet - /i, / - google meet$/i],
  teams: [/^(meeting|call) with /i, /^meeting \| /i, /( \| meeting)? \| microsoft teams$/i],
  zoom: [/ - zoom( meeting)?$/i, /^zoom meeting - /i],
  calendar: [],
}

const address = /https?:|meet\.google\.com|meeting id:/i
const nothingSaid =
  /^(new meeting|untitled( meeting)?|meeting recording|(google )?meet|meeting|(microsoft )?teams|zoom( workplace| meeting)?|join( a)? meeting|[a-z]{3}-[a-z]{4}-[a-z]{3}|[\d -]{9,})$/i

/** The title without what only names the app. Undefined when nothing is left that names a meeting. */
export function callTitle(value: string, platform: MeetingPlatform | 'calendar') {
  const patterns = appNames[platform]
  if (!patterns) return undefined
  const spaced = value.replace(/\s+/g, ' ').trim()
  const title = [browserName, ...patterns].reduce((text, pattern) => text.replace(pattern, ''), spaced)
  const isName = title && title.length <= longest && !address.test(title) && !nothingSaid.test(title)
  return isName ? title : undefined
}

/** The same for two events when they are one meeting at one time, perhaps from two calendars. */
function occurrence({ id, start, meetingUrl }: CalendarEvent) {
  const url = meetingUrl ? URL.parse(meetingUrl) : null
  if (!url) return id
  const number = urlPlatform(meetingUrl) === 'zoom' && /^\/(?:j|wc)\/(\d+)/.exec(url.pathname)?.[1]
  const meeting = number ? `zoom:${number}` : url.host + url.pathname.replace(/\/$/, '')
  // A time that can't be read becomes null.
  return JSON.stringify([meeting, Date.parse(start)])
}

const titleKey = ({ title }: CalendarEvent) => title.replace(/\s+/g, ' ').trim()

/** The event that names the call. Stricter than the match: the wrong name would stay with the recording. */
function titleCalendarEvent(call: DetectedCall | null, events: readonly CalendarEvent[], now: number) {
  const current = events.filter(({ allDay, start, end }) => {
    const begins = Date.parse(start)
    return !allDay && begins <= now + early && (end ? Date.parse(end) > now : begins >= now - openEnd)
  })
  const distinct = new Map(
    current.map((event) => [JSON.stringify([occurrence(event), titleKey(event)]), event]),
  )
  const meetings = [...distinct.values()]
  const match = matchingCalendarEvent(call, meetings, now)
  if (!match) return undefined
  const isAmbiguous = meetings.some((event) => event !== match && occurrence(event) === occurrence(match))
  return isAmbiguous ? undefined : match
}

/** What a recording that starts now is called. */
export function capturedMeetingTitle(
  call: DetectedCall | null,
  events: readonly CalendarEvent[],
  now = Date.now(),
): CapturedTitle {
  const event = titleCalendarEvent(call, events, now)
  if (event && callTitle(event.title, 'calendar')) return { title: event.title, source: 'calendar' }
  const title = call && callTitle(call.windowTitle, call.platform)
  return title ? { title, source: 'call' } : { title: t('New meeting (title)'), source: 'placeholder' }
}
