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

/** What the main process asks of the hidden recorder page, as the detail of a "capture-command" event. */
export type CaptureCommand = { id: string } & (
  | {
      action: 'start'
      value: { source?: string; microphone: boolean; systemAudio: boolean; live: boolean }
    }
  | { action: 'video'; value: string | null }
  | { action: 'microphone' | 'system-audio'; value: boolean }
  | { action: 'pause' | 'resume' | 'stop'; value?: undefined }
)

export type CaptureTrack = 'system' | 'microphone' | 'video'

/** 16-bit samples at 16 kHz: the mix and its two sources, all of one length. */
export type LiveAudioFrame = { pcm: Uint8Array; mic: Uint8Array; computer: Uint8Array }

/** What the recorder page reports by itself, by kind. */
export type CaptureEvents = {
  pcm: Uint8Array | LiveAudioFrame
  /** Of the microphone, 0 to 1. */
  level: number
  /** The captured screen or window is gone. */
  'video-ended': undefined
  error: string
}
