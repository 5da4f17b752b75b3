/** Who captures a calendar event's meeting: the meeting bot, the desktop app, or nobody. */
export type CaptureMode = 'bot' | 'desktop' | 'disabled'

export type CalendarEvent = {
  id: string
  title: string
  /** ISO 8601, or YYYY-MM-DD for local midnight of that day. */
  start: string
  end?: string
  allDay: boolean
  meetingUrl?: string
  eventUrl?: string
  joinEnabled?: boolean
  captureMode?: CaptureMode
}

export type CalendarAgenda = {
  /** The user has a connected calendar. */
  connected: boolean
  items: CalendarEvent[]
}
