import type { LocaleCode } from '#common/locales.ts'
import type { LiveMeetingReference } from '#common/records/references.ts'
import type { LiveMeetingState } from './live-meeting.ts'

export type MeetingPlatform = 'google_meet' | 'teams' | 'zoom' | 'slack' | 'whatsapp'

export type RecordingPhase = 'idle' | 'starting' | 'recording' | 'paused' | 'stopping' | 'uploading'

/** A recording that is still on this computer: neither uploaded nor discarded. */
export type PendingRecording = {
  id: string
  title: string
  /** ISO 8601. */
  started_at: string
  error?: string
  /** The upload failed because the user must sign in again. */
  authRequired?: boolean
  /** The service was out of reach. */
  isOutage?: boolean
  /** ISO 8601. */
  failureAt?: string
  /** Its user has removed it, but the service couldn't be told yet. It isn't sent any more. */
  isUnwanted?: true
}

/** Everything the windows show about recording. Times are in milliseconds. */
export type RecordingStateSnapshot = {
  /** Only while the live meeting belongs to the running, confirmed recording. */
  live?: LiveMeetingState & { id: string }
  permissionRequired: boolean
  phase: RecordingPhase
  /** The pending recording whose upload runs again. */
  retryingId: string | null
  /** Recordings on their way to the service. */
  sending: string[]
  notesGenerating: boolean
  /** The meeting seems to have ended. */
  endPrompt: boolean
  endPromptId: string | null
  endDeadline: number | null
  theme: 'light' | 'dark'
  title: string
  /** The detected call's title comes from a calendar event. */
  calendar: boolean
  /** Of the captured window. */
  platform?: MeetingPlatform
  detectedPlatform?: MeetingPlatform
  detectedWindowTitle?: string
  microphone: boolean
  microphoneName: string
  systemAudio: boolean
  countdownPausedAt: number | null
  /** Empty when there is none. */
  error: string
  pending: PendingRecording[]
  /** When the countdown to an automatic recording ends. */
  deadline: number | null
  video: boolean
  screenCaptureAllowed: boolean
  sourceKind: 'window' | 'display'
  sourceIcon?: string
  windowTitle?: string
}

/** A page that the tray, the overlay or a notice asks the main window to open. */
export type RecordingNavigateTarget =
  | { page: 'meetings'; id?: string }
  | { page: 'invite-meeting' | 'settings-meetings' | 'calendar' }
  /** "permissions" sets the permissions up; "recording-permissions" is a start that waits for them. */
  | { page: 'permissions' | 'recording-permissions' }
  | { page: 'bots'; id: string; liveMeeting: Omit<LiveMeetingReference, 'kind'> }

/** The main process needs an access token for a signed-in user's recording. */
export type RecordingAuthRequest = {
  id: string
  owner: string
  /** The last token was refused. */
  refresh: boolean
}

export type RecordingCommand =
  | 'show'
  | 'dismiss-permissions'
  | 'retry-start'
  | 'start'
  | 'stop'
  | 'cancel'
  | 'pause'
  | 'resume'
  | 'video-on'
  | 'video-off'

/** What the recording overlay and the tray menu can ask for. */
export type WidgetCommand =
  | 'open-chat'
  | 'permissions'
  | 'continue-recording'
  | 'dismiss'
  | 'record-now'
  | 'stop'
  | 'cancel'
  | 'pause'
  | 'resume'
  | 'video-on'
  | 'video-off'
  | 'video-detected'
  | 'microphone-on'
  | 'microphone-off'
  | 'system-on'
  | 'system-off'

/** The recording state as the overlay's page receives it. */
export type OverlayState = RecordingStateSnapshot & {
  locale: LocaleCode
  /** Whether anybody sees the page: there is something to ask or to tell, or a recording that goes on. */
  isShown: boolean
  /** Where the screen has room for what opens beside the bar: above it or below, to its left or its right. */
  opens: { up: boolean; left: boolean }
}
