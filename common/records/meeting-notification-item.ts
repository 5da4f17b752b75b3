/** Something that a user should hear about a meeting. */
export type MeetingNotificationItem = {
  /** The meeting's id. */
  id: string
  /** Another revision is another piece of news about the same meeting. */
  revision: string | number
  /** "failed", or one of several kinds of good news. */
  kind: string
  title: string
  event_key?: string
}
