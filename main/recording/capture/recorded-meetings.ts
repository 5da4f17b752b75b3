import { access } from 'node:fs/promises'
import { join } from 'node:path'
import type { MeetingPlatform } from '#bridge/contract.ts'
import type { EngineSurroundings, NewRecording, RecordingUpload } from '../capture-engine.ts'
import type { CreateLiveMeeting, LiveMeeting, LiveRecording, SoundSources } from '../live-meeting.ts'

/**
 * What every engine does alike: each recording has its folder and, beside the captured files, a live meeting. A stopped
 * recording keeps its own until it is sent, whatever is captured meanwhile.
 */
export class RecordedMeetings {
  /** Of the recording that was started last. */
  live: LiveMeeting | undefined

  readonly #surroundings: EngineSurroundings
  readonly #createLiveMeeting: CreateLiveMeeting
  /** The newest recording, as long as nobody has confirmed it. */
  #heldBack: (LiveRecording & { id: string }) | undefined
  /** Live meetings whose last sound is still being transcribed, by recording. */
  readonly #finishing = new Map<string, { live: LiveMeeting; ended: Promise<void> }>()

  constructor(surroundings: EngineSurroundings, createLiveMeeting: CreateLiveMeeting) {
    this.#surroundings = surroundings
    this.#createLiveMeeting = createLiveMeeting
  }

  /** Makes the recording's folder, and begins its live meeting. Resolves to the folder. */
  async begin(recording: NewRecording, prepare: () => Promise<MeetingPlatform | undefined>) {
    const { id, owner, title, titleSource, countdown } = recording
    const { folders } = this.#surroundings
    await folders.prepareCountdown(id, countdown)
    const platform = await prepare()
    const startedAt = new Date().toISOString()
    const meetingPlatform = platform === 'whatsapp' ? null : (platform ?? null)
    await folders.writeManifest({ id, owner, title, titleSource, meetingPlatform, startedAt })
    this.drop()
    this.live = this.#createLive(id, owner)
    if (countdown) {
      this.#heldBack = { id, title, titleSource, startedAt }
      this.live.prepareRecording()
    } else this.live.startRecording({ title, titleSource, startedAt })
    return folders.directory(id)
  }

  #createLive(id: string, owner: string) {
    const { apiUrl, folders, recordingCredentials, onLiveChanged } = this.#surroundings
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
  hear(pcm: Uint8Array, sources?: SoundSources) {
    this.live?.audio(pcm, sources)
  }

  async confirm(id: string) {
    await this.#surroundings.folders.confirmCountdown(id)
    const recording = this.#heldBack
    this.#heldBack = undefined
    if (recording?.id === id && this.live?.id === id) this.live.startRecording(recording)
  }

  /** The capture ended as it should: the rest is transcribed while other things go on. */
  finish() {
    this.#surroundings.folders.captureEnded()
    const { live } = this
    if (!live || this.#heldBack) return this.drop()
    const ended = live
      .finish()
      .catch(() => {})
      .then(() => {})
    this.#finishing.set(live.id, { live, ended })
  }

  /** Ends the newest live meeting, unless it is still being finished. */
  drop() {
    if (this.live && !this.#finishing.has(this.live.id)) this.live.dispose()
    this.live = undefined
    this.#heldBack = undefined
  }

  /** The capture broke off: what it left is sent to the transcription before the upload. */
  breakOff() {
    this.#surroundings.folders.captureEnded()
    this.drop()
  }

  /** Somebody else uses the app now. */
  forget() {
    this.drop()
    for (const { live } of this.#finishing.values()) live.dispose()
  }

  async cancel(id: string, isForgotten = false) {
    const { folders } = this.#surroundings
    await folders.discard(id)
    const live = this.#finishing.get(id)?.live ?? (this.live?.id === id ? this.live : undefined)
    // Where it can't delete the meeting on the service, the folder's own way does so later.
    if (live && this.#heldBack?.id !== id) await live.cancel().catch(() => {})
    if (this.live?.id === id) this.drop()
    this.#finishing.delete(id)
    await folders.cancel(id, isForgotten)
  }

  async upload(recording: RecordingUpload) {
    const { id, retry } = recording
    const { folders } = this.#surroundings
    const finishing = this.#finishing.get(id)
    await finishing?.ended
    if (!retry && finishing?.live.state.status !== 'complete') await this.#recover(id).catch(() => {})
    try {
      await folders.upload(recording)
    } finally {
      this.#finishing.delete(id)
      // The newest goes on: its meeting can be asked about until the next one begins.
      if (finishing && finishing.live !== this.live) finishing.live.dispose()
    }
  }

  /** Transcribes what the service lacks of a recording that was broken off. */
  async #recover(id: string) {
    const { folders } = this.#surroundings
    await access(join(folders.directory(id), 'live.pcm'))
    const { owner, title, titleSource, startedAt } = await folders.readManifest(id)
    const live = this.#createLive(id, owner)
    try {
      await live.start({ title, titleSource, startedAt }, { recover: true })
      await live.finish()
    } finally {
      live.dispose()
    }
  }
}
