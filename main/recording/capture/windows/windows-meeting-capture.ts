import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DesktopCapturerSource } from 'electron'
import type { CaptureEvents, RecorderFile } from '#bridge/contract.ts'
import type { Clock } from '../../../clock.ts'
import type { Electron } from '../../../program.ts'
import { runToolUntil } from '../../../run-tool.ts'
import { t } from '../../../texts.ts'
import type { LookForCalls } from '../../detection/look-for-calls.ts'
import { windowPlatform } from '../../detection/meeting-windows.ts'
import type {
  CreateEngine,
  EngineSurroundings,
  NewRecording,
  RecordingEngine,
  RecordingUpload,
} from '../../equipment/capture-engine.ts'
import type { CreateLiveMeeting } from '../../equipment/live-meeting.ts'
import type { MeetingWindow } from '../../equipment/meeting-detection.ts'
import { CommonCapture } from '../common-capture.ts'
import { convertTracks } from './convert-tracks.ts'
import { createRecorderFiles, type RecorderFiles } from './recorder-files.ts'
import { listSources, openRecorderPage, type RecorderPage } from './recorder-page.ts'

const mostChoices = 20
const longestSound = 32_000
/** A page that crashes so soon again would do so for ever. */
const shortestLife = 10_000

type WindowsCaptureTools = {
  electron: Pick<Electron, 'BrowserWindow' | 'desktopCapturer' | 'dialog' | 'ipcMain' | 'session'>
  clock: Clock
  file: (path: string) => string
  lookForCalls: LookForCalls
  /** FFmpeg; undefined where it is missing. */
  encoder: string | undefined
  createLiveMeeting: CreateLiveMeeting
}

/** What runs: the page that records, and where its pieces go. */
type Running = {
  /** Undefined after a crash, until the next one is there. */
  page: RecorderPage | undefined
  files: RecorderFiles
  /** Something was filmed, be it only for a while. */
  hasPicture: boolean
  /** Milliseconds recorded until the last pause, and since when it goes on. */
  elapsed: number
  since: number | undefined
  crashedAt: number
  /** Settles with its last pieces. There as soon as anything ends it. */
  ended?: Promise<void>
  /** Its user waits for that, and needn't be told that it broke off. */
  isStopped?: boolean
}

type Source = { id: string; name: string; kind: 'window' | 'display'; detected?: MeetingWindow }

/** Records on Windows, where no helper is needed: a hidden page of the app hears and films. */
export const createWindowsMeetingCapture =
  (tools: WindowsCaptureTools): CreateEngine =>
  (surroundings) =>
    new WindowsMeetingCapture(surroundings, tools)

class WindowsMeetingCapture extends CommonCapture implements RecordingEngine {
  readonly #tools: WindowsCaptureTools
  #source: Source | undefined
  /** The question what to film. It goes when its recording ends. */
  #choice: AbortController | undefined
  #running: Running | undefined

  constructor(surroundings: EngineSurroundings, tools: WindowsCaptureTools) {
    super(surroundings, tools.createLiveMeeting)
    this.#tools = tools
  }

  get videoEnabled() {
    return this.#source !== undefined
  }
  get sourceKind() {
    return this.#source?.kind ?? 'window'
  }
  get videoPlatform() {
    return this.#source?.detected && windowPlatform(this.#source.detected)
  }
  get windowTitle() {
    return this.#source?.name
  }

  override async complete(recording: RecordingUpload, signal: AbortSignal) {
    const folder = this.surroundings.folders.directory(recording.id)
    await convertTracks(folder, this.#tools.encoder, runToolUntil(signal))
    await super.complete(recording, signal)
  }

  async start(recording: NewRecording) {
    if (this.#running) throw new Error(t('A meeting is already recording'))
    const directory = await this.begin(recording, async () => this.videoPlatform)
    const running: Running = {
      page: undefined,
      files: createRecorderFiles(directory, {
        onPictureLost: () => void this.changeVideo(false).catch(() => {}),
      }),
      hasPicture: false,
      elapsed: 0,
      since: undefined,
      crashedAt: Number.NEGATIVE_INFINITY,
    }
    try {
      // The files of the recorders tell themselves when they begin.
      await writeFile(join(directory, 'timing.json'), '{}', { mode: 0o600 })
      await this.#record(running)
      running.since = this.#tools.clock.uptime()
      this.#running = running
    } catch (error) {
      running.page?.close()
      this.breakOff()
      throw error
    }
  }

  /** Opens a page that records from now on. */
  async #record(running: Running) {
    const page = await openRecorderPage({
      ...this.#tools,
      // Bound to this recording: a late piece can't get into the next one's folder.
      append: (file: RecorderFile, bytes: Uint8Array) => running.files.append(file, bytes),
      on: (kind, value) => this.#hear(kind, value),
      onCrash: () => {
        running.page = undefined
        void this.#goOn(running)
      },
    })
    if (running.ended) page.close()
    running.page = page
    const { microphoneEnabled: microphone, systemEnabled: systemAudio } = this
    const source = this.#source?.id
    const begins = recordedTime(running, this.#tools.clock.uptime()) / 1000
    await page.start({ source, microphone, systemAudio, begins })
    // Whoever mutes while it begins is muted.
    if (this.microphoneEnabled !== microphone)
      await page.request({ action: 'microphone', value: this.microphoneEnabled })
    if (this.systemEnabled !== systemAudio)
      await page.request({ action: 'system-audio', value: this.systemEnabled })
    // The same goes for what is filmed. A window that has gone meanwhile costs the picture, not the recording.
    if (this.#source?.id !== source)
      await page.request({ action: 'video', value: this.#source?.id ?? null }).catch((error) => {
        // A page that has crashed over it records nothing at all.
        if (running.page !== page) throw error
        this.#hear('video-ended', undefined)
      })
    running.hasPicture ||= this.#source !== undefined
  }

  /** The page has crashed: another one takes the same recording up. */
  async #goOn(running: Running) {
    if (this.#running !== running || running.ended) return
    const now = this.#tools.clock.uptime()
    try {
      if (now - running.crashedAt < shortestLife) throw new Error('The recorder crashed twice')
      running.crashedAt = now
      await this.#record(running)
      if (running.since === undefined) await running.page?.request({ action: 'pause' })
    } catch {
      this.#breakOff(running, t('Recording stopped unexpectedly; local files retained.'))
    }
  }

  /** Ends it, unless that has begun. Settles once the recorders' last pieces are in the folder. */
  #end(running: Running) {
    const end = async () => {
      try {
        await running.page?.stop().catch((error) => {
          // One that has crashed has nothing more to give.
          if (running.page) throw error
        })
      } finally {
        await running.files.settled()
        running.page?.close()
        this.audioOnly()
      }
      if (!running.hasPicture) await running.files.dropPicture()
    }
    running.ended ??= end()
    return running.ended
  }

  #breakOff(running: Running | undefined, reason: string) {
    if (!running || running.ended) return
    void this.#end(running)
      .catch(() => {})
      .then(() => {
        if (running.isStopped) return
        this.#running = undefined
        this.breakOff()
        this.surroundings.onUnexpectedStop(new Error(reason))
      })
  }

  #hear<Kind extends keyof CaptureEvents>(kind: Kind, value: CaptureEvents[Kind]) {
    const { onAudioLevel, onVideoStopped, onCaptureStatus } = this.surroundings
    const events: { [One in keyof CaptureEvents]: (value: CaptureEvents[One]) => void } = {
      pcm: ({ pcm, mic, computer }) => {
        if (!(pcm instanceof Uint8Array) || pcm.byteLength > longestSound) return
        const isWhole = mic?.byteLength === pcm.byteLength && computer?.byteLength === pcm.byteLength
        this.hear(pcm, isWhole ? { mic, computer } : undefined)
      },
      level: (level) => onAudioLevel(Math.min(1, Math.max(0, Number(level) || 0))),
      'video-ended': () => {
        this.#source = undefined
        onVideoStopped()
      },
      'devices-changed': () => void this.#running?.page?.request({ action: 'reconnect' }).catch(() => {}),
      sounds: (sounds) => onCaptureStatus({ ...sounds, video: true, permissionDenied: false }),
      error: (reason) => this.#breakOff(this.#running, t(String(reason))),
    }
    if (Object.hasOwn(events, kind)) events[kind](value)
  }

  async stop() {
    const running = this.#running
    if (!running) return this.breakOff()
    running.isStopped = true
    try {
      await this.#end(running)
    } catch (error) {
      this.breakOff()
      throw error
    } finally {
      this.#running = undefined
    }
    this.finish()
  }

  async pause() {
    const running = this.#requireRunning()
    await running.page?.request({ action: 'pause' })
    running.elapsed = recordedTime(running, this.#tools.clock.uptime())
    running.since = undefined
    this.liveMeeting?.setPaused(true)
  }

  async resume() {
    const running = this.#requireRunning()
    await running.page?.request({ action: 'resume' })
    running.since ??= this.#tools.clock.uptime()
    this.liveMeeting?.setPaused(false)
  }

  #requireRunning() {
    if (!this.#running) throw new Error(t('Recorder unavailable'))
    return this.#running
  }

  async #film(source: Source) {
    const running = this.#running
    await running?.page?.request({ action: 'video', value: source.id })
    if (running) running.hasPicture = true
    this.#source = source
    this.surroundings.onVideoStopped()
  }

  async chooseWindow() {
    const { electron } = this.#tools
    const sources = await listSources(electron, ['screen', 'window'])
    const isScreen = ({ id }: DesktopCapturerSource) => id.startsWith('screen:')
    const choices = [
      ...sources.filter(isScreen),
      ...sources.filter((source) => !isScreen(source) && source.name !== 'Tandelo'),
    ].slice(0, mostChoices)
    if (choices.length === 0) throw new Error(t('No screens or windows are available to capture.'))
    this.#choice = new AbortController()
    const { response } = await electron.dialog.showMessageBox({
      signal: this.#choice.signal,
      type: 'question',
      title: t('Choose a screen or window'),
      message: t('What would you like Tandelo to capture?'),
      buttons: [t('Cancel'), ...choices.map(({ name }) => name)],
      cancelId: 0,
      defaultId: 0,
      noLink: true,
    })
    const chosen = choices[response - 1]
    if (!chosen) return false
    await this.#film({ id: chosen.id, name: chosen.name, kind: isScreen(chosen) ? 'display' : 'window' })
    return true
  }

  async selectWindow(window: MeetingWindow) {
    const sources = await listSources(this.#tools.electron, ['window'])
    // "window:4711:0" carries the number that Windows gave it.
    const found = sources.find(({ id }) => id.split(':')[1] === String(window.windowId))
    if (!found) throw new Error(t('Meeting window unavailable'))
    await this.#film({ id: found.id, name: found.name, kind: 'window', detected: window })
  }

  async selectDetected(appName: string, windowTitle: string) {
    const { windows } = await this.#tools.lookForCalls()
    const found = windows.filter((window) => window.appName === appName && window.windowTitle === windowTitle)
    if (!found[0] || found.length > 1) throw new Error(t('Meeting window unavailable'))
    await this.selectWindow(found[0])
  }

  async changeVideo(isOn: boolean) {
    if (isOn) return void (await this.chooseWindow())
    await this.#running?.page?.request({ action: 'video', value: null })
    this.audioOnly()
  }

  async changeAudio(source: 'microphone' | 'system-audio', isOn: boolean) {
    await this.#running?.page?.request({ action: source, value: isOn })
    if (source === 'microphone') this.microphoneEnabled = isOn
    else this.systemEnabled = isOn
  }

  audioOnly() {
    this.#choice?.abort()
    this.#source = undefined
  }
}

const recordedTime = ({ elapsed, since }: Running, now: number) =>
  elapsed + (since === undefined ? 0 : now - since)
