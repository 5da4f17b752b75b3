/** A link inside message text to a meeting, an action item or a bot. */
export type Reference = {
  kind: 'meeting' | 'action-item' | 'bot'
  id: string
  /** Empty when parsed from a bare link target. */
  title: string
  /** Of a meeting: the platform it took place on, else empty. */
  source: string
  /** Of an action item: the meeting it came from, else empty. */
  meetingId: string
}

/** A meeting in progress that a message is about. */
export type LiveMeetingReference = {
  kind: 'meeting'
  /** The recording's id, which becomes the meeting's id. */
  id: string
  title: string
  /** A meeting platform, or "desktop" when none was detected. */
  source: string
}

/** A link to several meetings or action items at once. */
export type ReferenceGroup = {
  kind: 'meetings' | 'action-items'
  ids: string[]
}
