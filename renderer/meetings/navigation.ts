import type { CalendarEvent } from '#common/records/calendar.ts'
import { app } from '#renderer/app/app.ts'
import { linkedFrom, meetingTarget } from '#renderer/app/place.ts'

/** Opens a meeting in its list's place; from an action, with that action in sight. On a phone the actions are a list, too. */
export function openMeeting(id: string, actionId?: string) {
  const { get, go, open, isPhone } = app()
  const place = get()
  const { section, referenceGroup } = place
  const opened = meetingTarget(id, { actionId, linkedFrom: linkedFrom(place) })
  const target = { meetingTarget: opened, calendarEvent: null }
  const isList = section === 'meetings' || (section === 'action-items' && isPhone())
  if (isList && !referenceGroup) open(target)
  else go({ section: 'meetings', ...target }, 'push')
}

export const openEvent = (calendarEvent: CalendarEvent) => app().open({ calendarEvent, meetingTarget: null })

/** Back to the list. */
export const closeMeeting = () => app().close({ calendarEvent: null, meetingTarget: null })
