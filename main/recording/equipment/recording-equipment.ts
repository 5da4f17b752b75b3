import type { CaptureDefaults, RecordingAccess, RecordingPermission } from '#bridge/contract.ts'
import type { Starting } from '../commands/start-recording.ts'
import type { MeetingEnd } from '../meeting-end.ts'
import type { RecordingParts } from '../recording-parts.ts'
import type { CreateEngine, RecordingUpload } from './capture-engine.ts'
import type { MeetingDetection } from './meeting-detection.ts'
import type { CreateOverlay } from './recording-overlay.ts'

/** What the system lets the app capture, and how the user grants it. */
export type CaptureAccess = {
  recordingAccess: () => Promise<RecordingAccess>
  /** Opens the system's settings for it, with a guide beside them. */
  openRecordingSettings: (kind: RecordingPermission) => Promise<void>
  closePermissionGuide: () => void
}

/** What the user sets up for all recordings. */
export type CaptureSettings = {
  /** Changes them when there is a patch. */
  captureDefaults: (patch?: unknown) => Promise<CaptureDefaults>
  /** Asks the system for it, or opens the system's own settings. */
  requestRecordingPermission: (
    kind: RecordingPermission,
    mode?: 'request' | 'manage',
  ) => Promise<RecordingAccess>
}

/** Brings the recording in the folder to the service. The signal tells that nobody wants that any more. */
export type SyncRecording = (
  directory: string,
  recording: RecordingUpload,
  service: {
    apiUrl: string
    credentials: (owner: string, refresh: boolean) => Promise<string>
    signal: AbortSignal
  },
) => Promise<void>

/** What recording needs of the computer and of the service. Each system has its own; tests pretend. */
export type RecordingEquipment = {
  createEngine: CreateEngine
  detection: MeetingDetection
  access: CaptureAccess
  settings: CaptureSettings
  createOverlay: CreateOverlay
  syncRecording: SyncRecording
  /** Looks for calls, and records those that it should. The returned function ends that. */
  watchMeetings: (
    parts: RecordingParts,
    actions: { starting: Starting; meetingEnd: MeetingEnd },
  ) => () => void
}
