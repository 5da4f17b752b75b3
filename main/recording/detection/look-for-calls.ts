import type { MeetingPlatform } from '#bridge/contract.ts'
import type { DetectedCall, MeetingWindow } from '../equipment/meeting-detection.ts'

/** What the computer shows at one moment. */
export type Look = {
  windows: MeetingWindow[]
  microphoneName?: string
  screenCaptureAllowed: boolean
  /** The call that the user is in. */
  activeCall: DetectedCall | null
  /** Whose meeting is on, where that is certain; the call itself may not be. */
  platform?: MeetingPlatform
  /** Whether a call of an earlier look goes on; null when the computer doesn't tell. */
  isStillActive: (call: DetectedCall) => boolean | null
}

/** Rejects when the computer can't be read. */
export type LookForCalls = () => Promise<Look>
