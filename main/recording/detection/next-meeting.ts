import type { CalendarEvent } from '#common/records/calendar.ts'
import type { DetectedCall } from '../equipment/meeting-detection.ts'
import { addressOf, matchingCalendarEvent } from './calendar-match.ts'
import { callTitle } from './captured-title.ts'

/** Somebody was called: there are no rooms to move to, as in a meeting. */
const isCallWith = ({ windowTitle }: DetectedCall) => /^call with /i.test(windowTitle)

/** Without what changes during one meeting: a count of people or messages, and a browser's words about its page. */
function nameOf({ windowTitle, platform }: DetectedCall) {
  const lasting = callTitle(windowTitle, platform)?.replace(/\(\d+\)| - .*/g, '')
  return lasting && callTitle(lasting, platform)
}

/** Whether both name a meeting, and not the same one. Zoom's windows are called after what is in them. */
function areNamedApart(...calls: [DetectedCall, DetectedCall]) {
  if (calls[0].platform === 'zoom') return false
  const [before, after] = calls.map(nameOf)
  return !!before && !!after && !before.includes(after) && !after.includes(before)
}

/**
 * Whether an app that was in one meeting is in another by now. Address and calendar tell that at once. Another title
 * alone doesn't until the first meeting has ended: breakout rooms, the list of participants or a browser's own words
 * change it as well.
 */
export function isNextMeeting(
  known: DetectedCall,
  seen: DetectedCall,
  { events, now, hasEnded }: { events: readonly CalendarEvent[]; now: number; hasEnded: boolean },
) {
  /** Undefined when one of the two doesn't tell. */
  function differ<Mark>(mark: (call: DetectedCall) => Mark | undefined) {
    const [before, after] = [mark(known), mark(seen)]
    return before === undefined || after === undefined ? undefined : before !== after
  }
  const isTitleTelling = hasEnded || (isCallWith(known) && isCallWith(seen))
  return (
    differ(addressOf) ??
    differ((call) => matchingCalendarEvent(call, events, now, false)) ??
    (isTitleTelling && areNamedApart(known, seen))
  )
}
