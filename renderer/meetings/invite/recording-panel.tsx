import type { Meeting } from '#common/records/meeting.ts'

export type RecordingPanelProps = {
  meeting: Meeting
  /** What the service does is told elsewhere. */
  hidesStatus: boolean
  /** The recording has got on: read the meeting anew. */
  onChange: () => void
}

/** How a meeting's recording gets on, and what can be done when it doesn't. */
export function RecordingPanel(_: RecordingPanelProps) {
  return null
}
