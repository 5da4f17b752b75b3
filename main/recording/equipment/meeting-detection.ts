import type { MeetingPlatform } from '#bridge/contract.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'

/** A window as a look at the computer shows it. */
export type MeetingWindow = {
  appName: string
  windowTitle: string
  windowId: number
  bundleId?: string
  processId?: number
  /** The app's icon as a data address. */
  sourceIcon?: string
}

/** What a Mac's capture helper sees at one moment. */
export type MeetingSignals = {
  windows: MeetingWindow[]
  microphoneName?: string
  audio: { bundleId: string; input: boolean; output: boolean }[]
  /** Absent where the helper can't tell. */
  slackJoined?: boolean
  whatsappJoined?: boolean
  screenCaptureAllowed: boolean
}

/** An online meeting that the user has joined. */
export type DetectedCall = {
  /** The same for as long as the call goes on. */
  key: string
  platform: MeetingPlatform
  appName: string
  windowTitle: string
  /** Only of WhatsApp's own app. */
  kind?: 'video' | 'voice'
  windowId?: number
  processId?: number
}

/** Tells from one look after the other when a call's recording should start and stop. */
export type MeetingDetector = {
  call: DetectedCall | null
  /** Whether this call is recorded by itself. That stays open until its countdown has run out. */
  decision: 'open' | 'recorded' | 'refused'
  /** When the countdown to the recording ends, by the clock's `uptime`. */
  deadline: number | null
  missingSince: number | null
  observe: (candidate: DetectedCall | null, stillActive: boolean, now: number) => 'start' | 'stop' | null
  /** The computer doesn't tell whether the call goes on. */
  unknown: (now: number) => 'start' | null
  countDown: (now: number) => void
  /** The call is being recorded for good. */
  record: () => void
  /** Keeps the call in mind, but records nothing of it. */
  cancel: () => void
  reset: () => void
}

/** Chooses the window that is filmed by itself, each at most once a call. */
export type AutoRecordingSource = {
  reset: (call?: DetectedCall) => void
  /** The user has chosen: nothing more is offered for this call. */
  override: () => void
  next: (
    call: DetectedCall,
    windows: readonly MeetingWindow[],
    videoEnabled: boolean,
  ) => MeetingWindow | undefined
}

export type TitleSource = 'calendar' | 'call' | 'placeholder'
export type CapturedTitle = { title: string; source: TitleSource }

/** Everything that knows what a meeting looks like. */
export type MeetingDetection = {
  detector: MeetingDetector
  autoSource: AutoRecordingSource
  /** The event that a call belongs to. */
  matchingCalendarEvent: (
    call: DetectedCall | null,
    events: readonly CalendarEvent[],
    now?: number,
  ) => CalendarEvent | undefined
  /** What a recording that starts now is called. */
  capturedMeetingTitle: (
    call: DetectedCall | null,
    events: readonly CalendarEvent[],
    now?: number,
  ) => CapturedTitle
  /** A window's title without what only names the app; undefined when nothing is left. */
  callTitle: (windowTitle: string, platform: MeetingPlatform) => string | undefined
}
