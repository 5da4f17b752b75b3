import type { MeetingPlatform, PendingRecording } from '#bridge/contract.ts'
import type { RecordingFolders } from '../recording-folders.ts'
import type { LiveMeeting } from './live-meeting.ts'
import type { MeetingWindow, TitleSource } from './meeting-detection.ts'

export type NewRecording = {
  /** A UUID: the recording's folder and its meeting on the service have it, too. */
  id: string
  /** The signed-in user's id. */
  owner: string
  title: string
  titleSource: TitleSource
  /** Nobody has said yet that it should be kept. */
  countdown: boolean
}

export type RecordingUpload = {
  id: string
  title: string
  /** The owner's access token. */
  token: string
  /** It was tried before. */
  retry: boolean
}

/** What the controller asks of whatever records on this system. Failures have words for the user. */
export type CaptureEngine = {
  /** Resolves once it records. When it rejects, nothing records. */
  start: (recording: NewRecording) => Promise<void>
  /** Resolves once everything is in the folder, or when nothing was recorded. */
  stop: () => Promise<void>
  pause: () => Promise<void>
  resume: () => Promise<void>
  /** Keeps the recording that began with a countdown. */
  confirmCountdown: (id: string) => Promise<void>
  /** Notes at once that the recording is unwanted, so that nothing of it is sent. `cancel` follows. */
  discard: (id: string) => Promise<void>
  /** Throws the recording away for good, on the service too unless that has forgotten it already. */
  cancel: (id: string, isForgotten?: boolean) => Promise<void>
  /**
   * Resolves once the service has it, and rejects once it is thrown away. An error with `authRequired` wants the user to sign in again; with `isOutage`, the
   * service could not be reached.
   */
  upload: (recording: RecordingUpload) => Promise<void>
  /** Notes that its user wants it removed: until the service knows that it stays listed, but isn't sent any more. */
  unwanted: (id: string) => Promise<void>
  /** Notes that the service has it, after an upload whose answer was lost. */
  uploaded: (id: string) => Promise<void>
  /** Notes what went wrong, to be shown with the pending recording. */
  failed: (id: string, message: string, authRequired?: boolean) => Promise<void>
  /** The owner's recordings that are neither uploaded nor thrown away. */
  pending: (owner: string) => Promise<PendingRecording[]>
}

/** What is recorded besides or instead of the microphone. */
type CaptureSources = {
  /** A window or a screen is chosen. */
  readonly videoEnabled: boolean
  /** Of the chosen window, when it shows a meeting. */
  readonly videoPlatform?: MeetingPlatform
  readonly windowTitle?: string
  readonly sourceKind: 'window' | 'display'
  readonly sourceIcon?: string
  readonly microphoneEnabled: boolean
  readonly systemEnabled: boolean
  microphoneName: string
  /** Lets the user choose; false when they chose nothing. */
  chooseWindow: () => Promise<boolean>
  selectWindow: (window: MeetingWindow) => Promise<void>
  selectDetected: (appName: string, windowTitle: string) => Promise<void>
  changeVideo: (isOn: boolean) => Promise<void>
  changeAudio: (source: 'microphone' | 'system-audio', isOn: boolean) => Promise<void>
  /** Forgets the window or screen. */
  audioOnly: () => void
}

/** The engine of one system, as the tray uses it. There is one for as long as the app runs. */
export type RecordingEngine = CaptureEngine &
  CaptureSources & {
    /** Of the recording that was started last. */
    readonly liveMeeting?: LiveMeeting
    /** Ends every live meeting: somebody else uses the app now. */
    forgetLiveMeetings: () => void
  }

/** What is really being captured. */
export type CaptureStatus = {
  permissionDenied: boolean
  microphone: boolean
  systemAudio: boolean
  video: boolean
}

/** What an engine works with, and whom it tells. */
export type EngineSurroundings = {
  apiUrl: string
  folders: RecordingFolders
  /** The owner's access token, renewed when `refresh` is set. Rejects when somebody else is signed in. */
  recordingCredentials: (owner: string, refresh: boolean) => Promise<string>
  onLiveChanged: () => void
  /** From 0 to 1. */
  onAudioLevel: (level: number) => void
  onVideoStopped: () => void
  onCaptureStatus: (status: CaptureStatus) => void
  /** The recording ended by itself. */
  onUnexpectedStop: (error: Error) => void
}

export type CreateEngine = (surroundings: EngineSurroundings) => RecordingEngine
