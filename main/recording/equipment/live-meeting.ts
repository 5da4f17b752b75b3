import type { LiveMeetingState, TranscriptSnapshot } from '#bridge/contract.ts'
import type { Attachment } from '#common/records/attachment.ts'
import type { TitleSource } from './meeting-detection.ts'

/** What a recording is created as on the service. `startedAt` is in ISO 8601. */
export type LiveRecording = { title: string; titleSource: TitleSource; startedAt: string }

/** The microphone and the computer's sound alone, each exactly as long as the mix that it belongs to. */
export type SoundSources = { mic: Uint8Array; computer: Uint8Array }

/** The running transcript of one recording, and the questions about it. Whatever fails here, the recording goes on. */
export type LiveMeeting = {
  /** The recording's. */
  readonly id: string
  readonly state: LiveMeetingState
  /** Of the bot that answers; absent until the service has named it. */
  readonly botId?: string
  /** The platform that questions are said to be about. */
  referenceSource: string

  /** Keeps sound from now on, but tells the service nothing. Never throws. For a recording that may be refused. */
  prepareRecording: () => void
  /** Connects, and tries again for as long as it takes. What fails is shown in `state`. */
  startRecording: (recording: LiveRecording) => void
  /**
   * One attempt to connect, which rejects when it fails. With `recover`, an earlier recording's sound goes to the
   * service as far as that lacks it: `await start(recording, { recover: true })`, then `await finish()`.
   */
  start: (recording: LiveRecording, options?: { recover?: boolean }) => Promise<void>
  /**
   * Takes the next sound: 16 kHz, mono, signed 16 bits, little-endian. Never throws. Each piece costs a write, so a
   * tenth of a second or more is best. After a sleep of the computer the next sound simply follows: the silence
   * between them is put in here.
   */
  audio: (pcm: Uint8Array, sources?: SoundSources) => void
  setPaused: (paused: boolean) => void
  /** Sends the rest and waits until all of it is transcribed. Takes no more sound. */
  finish: () => Promise<void>

  question: (content: string, requestId: string, attachmentIds?: string[]) => Promise<unknown>
  uploadAttachment: (id: string, name: string, mimeType: string, bytes: Uint8Array) => Promise<Attachment>
  snapshotForChat: (requestId: string, botId: string) => Promise<TranscriptSnapshot>
  acknowledgeChat: (requestId: string) => Promise<void>
  /** What the bot has answered so far is on view outside its conversation, which then counts as read, too. */
  answersAreSeen: () => void

  /** Ends everything at once. Resolves when nothing is on its way any more that would make the meeting known. */
  cancel: () => Promise<void>
  /** Ends everything at once. What stands in the folder stays. */
  dispose: () => void
}

export type LiveMeetingOptions = {
  apiUrl: string
  /** The recording's. */
  id: string
  owner: string
  /** The owner's access token, renewed when `refresh` is set. Rejects when somebody else is signed in. */
  credentials: (owner: string, refresh: boolean) => Promise<string>
  /** Told after every change of `state`. */
  changed: () => void
  /** The recording's folder. */
  directory: string
}

/** Makes the live meeting of one recording. Opens nothing yet. Engines receive this as an argument. */
export type CreateLiveMeeting = (options: LiveMeetingOptions) => LiveMeeting
