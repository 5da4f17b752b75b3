export type CaptureMicrophone = {
  id: string
  name: string
  kind: string
  /** The system's default microphone. */
  isDefault: boolean
}

export type CaptureDefaults = {
  /** Empty for the system's default microphone. */
  microphone: string
  microphoneName: string
  /** "automatic" lets meeting detection choose the window that is recorded. */
  video: 'automatic' | 'manual'
  /** Always empty on Windows. */
  microphones: CaptureMicrophone[]
}

export type RecordingPermission = 'microphone' | 'systemAudio' | 'video'

/** What the app may capture. */
export type RecordingAccess = Record<RecordingPermission, boolean> & {
  /** This system can record meetings at all. */
  supported: boolean
}

/** Seconds by which the other tracks of a recording start after the computer's sound. */
export type RecordingTiming = {
  microphoneOffset: number
  videoOffset: number
}

export type CaptureStart = {
  /** The screen or window that is filmed. */
  source?: string
  microphone: boolean
  systemAudio: boolean
  /** Seconds recorded so far: after a crash, another page goes on with the same recording. */
  begins: number
}

/** What the main process asks of the hidden recorder page, as the detail of a "capture-command" event. */
export type CaptureCommand = { id: string } & (
  | { action: 'start'; value: CaptureStart }
  | { action: 'video'; value: string | null }
  | { action: 'microphone' | 'system-audio'; value: boolean }
  /** "reconnect" looks for the sounds that are missing. */
  | { action: 'pause' | 'resume' | 'reconnect' | 'stop'; value?: undefined }
)

export type CaptureTrack = 'system' | 'microphone' | 'video'

/** Every recorder has a file of its own: what follows another one's end in the same file can't be read. */
export type RecorderFile = {
  track: CaptureTrack
  /** Unique in its recording: the moment of its start. */
  id: number
  /** Seconds from the beginning of the recording, without its pauses. */
  begins: number
}

/** 16-bit samples at 16 kHz: the mix and its two sources, all of one length. */
export type LiveAudioFrame = { pcm: Uint8Array; mic: Uint8Array; computer: Uint8Array }

/** What the recorder page reports by itself, by kind. */
export type CaptureEvents = {
  pcm: LiveAudioFrame
  /** Of the microphone, 0 to 1. */
  level: number
  /** The captured screen or window is gone. */
  'video-ended': undefined
  /** A sound has ended, or a device has come. */
  'devices-changed': undefined
  /** Which sounds there are. */
  sounds: { microphone: boolean; systemAudio: boolean }
  error: string
}
