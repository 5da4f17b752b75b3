import type { MeetingPlatform } from '#bridge/contract.ts'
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
  /** The recording that began with a countdown is wanted: from now on the service hears it. */
  confirmCountdown: (id: string) => void
  /** Does what is left to do before an upload, such as transcribing the last words. The signal ends it. */
  complete: (recording: RecordingUpload, signal: AbortSignal) => Promise<void>
  /**
   * Ends what still goes on for a recording that is thrown away. Resolves when nothing is on its way any more that would
   * make the meeting known.
   */
  forget: (id: string) => Promise<void>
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
    /** Ends every live meeting, and mutes nothing any more: somebody else uses the app now. */
    forgetUser: () => void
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
  folders: Pick<
    RecordingFolders,
    'directory' | 'prepareCountdown' | 'writeManifest' | 'readManifest' | 'captureEnded'
  >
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
