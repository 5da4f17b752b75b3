import type { DetectedCall, MeetingWindow } from '../meeting-detection.ts'

/** What the computer shows at one moment. */
export type Look = {
  windows: MeetingWindow[]
  microphoneName?: string
  screenCaptureAllowed: boolean
  /** The call that the user is in. */
  activeCall: DetectedCall | null
  /** Whether a call of an earlier look goes on; null when the computer doesn't tell. */
  isStillActive: (call: DetectedCall) => boolean | null
}

/** Rejects when the computer can't be read. */
export type LookForCalls = () => Promise<Look>
