import { access } from 'node:fs/promises'
import { join } from 'node:path'
import type { MeetingPlatform } from '#bridge/contract.ts'
import type {
  CaptureEngine,
  EngineSurroundings,
  NewRecording,
  RecordingUpload,
} from '../equipment/capture-engine.ts'
import type {
  CreateLiveMeeting,
  LiveMeeting,
  LiveRecording,
  SoundSources,
} from '../equipment/live-meeting.ts'

/**
 * What every engine does alike: each recording has its folder and, beside the captured files, a live meeting. A stopped
 * recording keeps its own until it is sent, whatever is captured meanwhile.
 */
export abstract class CommonCapture implements Omit<CaptureEngine, 'start' | 'stop' | 'pause' | 'resume'> {
  microphoneName = 'System default microphone'
  microphoneEnabled = true
  systemEnabled = true
  /** Of the recording that was started last. */
  liveMeeting: LiveMeeting | undefined

  protected readonly surroundings: EngineSurroundings
  readonly #createLiveMeeting: CreateLiveMeeting
  /** The newest recording, as long as nobody has confirmed it. */
  #heldBack: (LiveRecording & { id: string }) | undefined
  /** Live meetings whose last sound is still being transcribed, by recording. */
  readonly #finishing = new Map<string, { live: LiveMeeting; ended: Promise<void> }>()

  constructor(surroundings: EngineSurroundings, createLiveMeeting: CreateLiveMeeting) {
    this.surroundings = surroundings
    this.#createLiveMeeting = createLiveMeeting
  }

  /** Makes the recording's folder, and begins its live meeting. Resolves to the folder. */
  protected async begin(recording: NewRecording, prepare: () => Promise<MeetingPlatform | undefined>) {
    const { id, owner, title, titleSource, countdown } = recording
    const { folders } = this.surroundings
    // One that was muted in the last meeting stays so. With both, nothing would be heard of this one.
    if (!this.microphoneEnabled && !this.systemEnabled) this.#unmute()
    await folders.prepareCountdown(id, countdown)
    const platform = await prepare()
    const startedAt = new Date().toISOString()
    const meetingPlatform = platform === 'whatsapp' ? null : (platform ?? null)
    await folders.writeManifest({ id, owner, title, titleSource, meetingPlatform, startedAt })
    this.#drop()
    this.liveMeeting = this.#createLive(id, owner)
    if (countdown) {
      this.#heldBack = { id, title, titleSource, startedAt }
      this.liveMeeting.prepareRecording()
    } else this.liveMeeting.startRecording({ title, titleSource, startedAt })
    return folders.directory(id)
  }

  #createLive(id: string, owner: string) {
    const { apiUrl, folders, recordingCredentials, onLiveChanged } = this.surroundings
    return this.#createLiveMeeting({
      apiUrl,
      id,
      owner,
      credentials: recordingCredentials,
      changed: onLiveChanged,
      directory: folders.directory(id),
    })
  }

  /** Takes sound of the running recording. */
  protected hear(pcm: Uint8Array, sources?: SoundSources) {
    this.liveMeeting?.audio(pcm, sources)
  }

  confirmCountdown(id: string) {
    const recording = this.#heldBack
    this.#heldBack = undefined
    if (recording?.id === id && this.liveMeeting?.id === id) this.liveMeeting.startRecording(recording)
  }

  /** The capture ended as it should: the rest is transcribed while other things go on. */
  protected finish() {
    this.surroundings.folders.captureEnded()
    const { liveMeeting: live } = this
    if (!live || this.#heldBack) return this.#drop()
    const ended = live
      .finish()
      .catch(() => {})
      .then(() => {})
    this.#finishing.set(live.id, { live, ended })
  }

  /** The capture broke off: what it left is sent to the transcription before the upload. */
  protected breakOff() {
    this.surroundings.folders.captureEnded()
    this.#drop()
  }

  /** Ends the newest live meeting, unless it is still being finished. */
  #drop() {
    if (this.liveMeeting && !this.#finishing.has(this.liveMeeting.id)) this.liveMeeting.dispose()
    this.liveMeeting = undefined
    this.#heldBack = undefined
  }

  forgetUser() {
    this.#unmute()
    this.#drop()
    for (const { live } of this.#finishing.values()) live.dispose()
  }

  #unmute() {
    this.microphoneEnabled = true
    this.systemEnabled = true
  }

  async forget(id: string) {
    const live = this.#finishing.get(id)?.live ?? (this.liveMeeting?.id === id ? this.liveMeeting : undefined)
    const silence = live?.cancel()
    if (this.liveMeeting?.id === id) this.#drop()
    this.#finishing.delete(id)
    await silence
  }

  async complete({ id, retry }: RecordingUpload, signal: AbortSignal) {
    const finishing = this.#finishing.get(id)
    await finishing?.ended
    const isTranscribed = finishing?.live.state.status === 'complete'
    // The newest goes on: its meeting can be asked about until the next one begins.
    if (finishing && finishing.live !== this.liveMeeting) finishing.live.dispose()
    this.#finishing.delete(id)
    if (!retry && !isTranscribed) await this.#recover(id, signal).catch(() => {})
  }

  /** Transcribes what the service lacks of a recording that was broken off. */
  async #recover(id: string, signal: AbortSignal) {
    const { folders } = this.surroundings
    await access(join(folders.directory(id), 'live.pcm'))
    const { owner, title, titleSource, startedAt } = await folders.readManifest(id)
    signal.throwIfAborted()
    const live = this.#createLive(id, owner)
    signal.addEventListener('abort', () => live.dispose())
    try {
      await live.start({ title, titleSource, startedAt }, { recover: true })
      await live.finish()
    } finally {
      live.dispose()
    }
  }
}
