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

/** What a recording has to do with a call that was found. */
type Following =
  /** Nothing: its user began it or lets it go on, or there is none. */
  | { phase: 'none' }
  /** It began with the call by itself, or the countdown to it has. */
  | { phase: 'call' }
  /** The call has ended while it goes on. The question whether to stop has a deadline once it is on screen. */
  | { phase: 'ended'; call: DetectedCall; prompt: { id: string; deadline: number | null } | null }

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
  following: Following
  /** The user has said yes to a recording that is only just beginning. */
  keepsFromStart: boolean
  /** Tells for a moment that the meeting's notes are being written. */
  notesSignpost: { title: string; owner: string } | null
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

/** The question whether to stop, while there is one. */
export const endPromptOf = ({ following }: RecordingState) =>
  following.phase === 'ended' ? following.prompt : null

/** What a change of account takes back to its beginning. */
export const freshAccount = () =>
  ({
    screenCaptureAllowed: false,
    permissionStart: null,
    autoEnabled: false,
    following: { phase: 'none' },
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
  theme: 'dark',
  countdownHeldAt: null,
  capturePermissionRequired: false,
  captureWarning: '',
  agendaRequest: null,
  quitting: false,
})
