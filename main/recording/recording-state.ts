import type { CalendarAgenda } from '#common/records/calendar.ts'
import type { CapturedTitle, DetectedCall } from './equipment/meeting-detection.ts'

/** What the tray's menu says in place of events, or below them. A text by its English wording. */
type CalendarStatus =
  | ''
  | 'Loading calendar…'
  | 'Connect a calendar to see events'
  | 'Unable to load calendar events'
  | 'Unable to open calendar event'

/** A start that waits until the user has granted what it needs. */
type PermissionStart = { owner: string; video: boolean; title: CapturedTitle }

/** What desktop recording keeps in mind beside the recording itself. Times are the clock's `uptime`. */
export type RecordingState = {
  /** A start or a window to film is being prepared: no other may begin, and nobody looks for calls. */
  preparing: boolean
  screenCaptureAllowed: boolean
  /** Since when the user is being asked to allow it. */
  screenPermissionRequestedAt: number | null
  permissionStart: PermissionStart | null
  /** What the user wants recorded by itself. */
  autoEnabled: boolean
  autoDetectMeetings: boolean
  autoRecordCalendar: boolean
  /** The recording, or the countdown to it, began by itself. */
  automatic: boolean
  /** The user has said yes to a recording that is only just beginning. */
  keepsFromStart: boolean
  /** Tells for a moment that the meeting's notes are being written. */
  notesSignpost: { title: string; owner: string } | null
  /** The detected call that has ended while its recording goes on. */
  endedCall: DetectedCall | null
  /** The question whether to stop, then. The deadline counts once it is on screen. */
  endPrompt: { id: string; deadline: number | null } | null
  /** Of the main window, for the overlay. */
  theme: 'light' | 'dark'
  /** Since when the overlay's menu, or a change chosen there, holds the countdown. */
  countdownHeldAt: number | null
  capturePermissionRequired: boolean
  captureWarning: string
  agenda: CalendarAgenda
  calendarStatus: CalendarStatus
  /** The refresh of the agenda that runs; only the newest may change anything. */
  agendaRequest: AbortController | null
  /** The app ends: nothing new begins. */
  quitting: boolean
}

/** What a change of account takes back to its beginning. */
export const freshAccount = () =>
  ({
    screenCaptureAllowed: false,
    permissionStart: null,
    autoEnabled: false,
    automatic: false,
    keepsFromStart: false,
    agenda: { connected: false, items: [] },
    calendarStatus: 'Loading calendar…',
  }) satisfies Partial<RecordingState>

export const createRecordingState = (): RecordingState => ({
  ...freshAccount(),
  preparing: false,
  screenPermissionRequestedAt: null,
  autoDetectMeetings: true,
  autoRecordCalendar: true,
  notesSignpost: null,
  endedCall: null,
  endPrompt: null,
  theme: 'dark',
  countdownHeldAt: null,
  capturePermissionRequired: false,
  captureWarning: '',
  agendaRequest: null,
  quitting: false,
})
