import type { CalendarEvent } from '#common/records/calendar.ts'
import { app } from '#renderer/app/app.ts'
import { meetingTarget } from '#renderer/app/place.ts'

/** Opens a meeting in its list's place; from an action, with that action in sight. */
export function openMeeting(id: string, actionId?: string) {
  const { get, go, open } = app()
  const target = { meetingTarget: meetingTarget(id, { actionId }), calendarEvent: null }
  if (get().section === 'meetings' && !get().referenceGroup) open(target)
  else go({ section: 'meetings', ...target }, 'push')
}

export const openEvent = (calendarEvent: CalendarEvent) => app().open({ calendarEvent, meetingTarget: null })

/** Back to the list; on a phone to the actions, if one of them led here. */
export function closeMeeting() {
  const { get, go, close, isPhone } = app()
  if (isPhone() && get().meetingTarget?.actionId) go({ section: 'action-items' }, 'pop')
  else close({ calendarEvent: null, meetingTarget: null })
}
