/*
 * Runs a helper process for a recording and passes on what it reports. `start` launches a session,
 * or takes over one that was opened only to pick a window, and waits for its ready line. From then
 * on each line goes through one handler, which sends sound to the live meeting and levels, status
 * and picture changes to the surroundings. The chosen source is kept between recordings, so it can
 * be picked before or during one. A recording ends through `stop`, or through the process ending
 * by itself, and a flag tells the two apart.
 */
import type { Clock } from '../../clock.ts'
import { t } from '../../texts.ts'
import type { LookForCalls } from '../detection/look-for-calls.ts'
import { detectedWindow, windowPlatform } from '../detection/meeting-windows.ts'
import type {
  CreateEngine,
  EngineSurroundings,
  NewRecording,
  RecordingEngine,
} from '../equipment/capture-engine.ts'
import type { CreateLiveMeeting, SoundSources } from '../equipment/live-meeting.ts'
import type { MeetingWindow } from '../equipment/meeting-detection.ts'
import type { CaptureHelper } from './capture-helper.ts'
import { CommonCapture } from './common-capture.ts'
import { type CaptureSource, type HelperLine, HelperSession } from './helper-session.ts'

/**
 * In milliseconds: a helper that isn't ready by then is killed, and `start` rejects.
 */
const startTime = 40_000
const stopTime = 25_000
/** In characters of base64: some 2 seconds of sound. */
const longestSound = 90_000

type CaptureTools = {
  clock: Clock
  helper: Pick<CaptureHelper, 'start'>
  lookForCalls: LookForCalls
  /** What the user chose in the settings; both empty for the system's own. */
  microphone: () => { id: string; name: string }
  createLiveMeeting: CreateLiveMeeting
}

/** Records through a Mac's capture helper: one process for each recording, and one to choose what is filmed. */
export const createMeetingCapture =
  (tools: CaptureTools): CreateEngine =>
  (surroundings) =>
    new MeetingCapture(surroundings, tools)

class MeetingCapture extends CommonCapture implements RecordingEngine {
  readonly #tools: CaptureTools
  /** What is filmed. It outlives the recording, and is forgotten where a new call begins. */
  #source: CaptureSource | MeetingWindow | undefined
  /** Counts the choices, to tell whether the user made one. */
  #choices = 0
  /** Shows the user what can be filmed, and can become the recorder. */
  #prepared: HelperSession | undefined
  /**
   * Stays set until the process has really ended, not just been told to, so a `start` in between
   * is refused.
   */
  #recorder: HelperSession | undefined
  #isStopping = false

  constructor(surroundings: EngineSurroundings, tools: CaptureTools) {
    super(surroundings, tools.createLiveMeeting)
    this.#tools = tools
  }

  get videoEnabled() {
    return this.#source !== undefined
  }
  get sourceKind() {
    // A `MeetingWindow` may carry no `sourceKind`, and counts as a window. So does having no
    // source at all.
    return this.#source && 'sourceKind' in this.#source ? this.#source.sourceKind : 'window'
  }
  get videoPlatform() {
    return this.#source && windowPlatform(this.#source)
  }
  get windowTitle() {
    return this.#source?.windowTitle
  }
  get sourceIcon() {
    return this.sourceKind === 'window' ? this.#source?.sourceIcon : undefined
  }

  async start(recording: NewRecording) {
    if (this.#recorder) throw new Error(t('A meeting is already recording'))
    const directory = await this.begin(recording, async () => {
      // A failed look for calls costs the recording only a name and a platform, not its start.
      const look = await this.#tools.lookForCalls().catch(() => undefined)
      // An empty name falls through: first the user's choice, then what the call uses, then the
      // name from before.
      this.microphoneName = this.#tools.microphone().name || look?.microphoneName || this.microphoneName
      return this.videoPlatform ?? look?.platform
    })
    try {
      await this.#record(directory)
    } catch (error) {
      this.breakOff()
      throw error
    }
  }

  async #record(directory: string) {
    const { clock, helper } = this.#tools
    // Kept as it was at launch, because the user may choose something else before a recovered
    // picture needs it.
    const filmed = this.#source
    const ready = Promise.withResolvers<void>()
    let isReady = false
    // Once the helper is ready, the rejections here do nothing. An error then works through
    // `kill`: the process ends, and the handler of `ended` reports the unexpected stop.
    const take = (line: HelperLine | undefined) => {
      if (!line) ready.reject(new Error(t('Invalid capture response')))
      else if (line.error) ready.reject(new Error(line.error))
      if (!line || line.error) return recorder.kill()
      this.#takeLine(line, filmed)
      if (!line.ready) return
      isReady = true
      ready.resolve()
    }

    const prepared = this.#prepared
    // Emptied before the session records: otherwise `audioOnly` would kill the running recorder,
    // and the end of the session would forget the source.
    this.#prepared = undefined
    const recorder =
      prepared ??
      new HelperSession(
        helper.start(
          [
            'record',
            directory,
            `${windowIdOf(filmed)}`,
            flag(this.microphoneEnabled),
            flag(this.systemEnabled),
          ],
          {
            TD_LIVE_TRANSCRIPTION_DEV: '1',
            KORVEL_CAPTURE_MICROPHONE: this.#tools.microphone().id,
            KORVEL_CAPTURE_WINDOW_PID: `${filmed?.processId ?? 0}`,
            // A title with an end inside it would make the whole environment invalid.
            KORVEL_CAPTURE_WINDOW_TITLE: (filmed?.windowTitle ?? '').replaceAll('\0', ''),
          },
        ),
        clock,
        take,
      )
    this.#recorder = recorder
    this.#isStopping = false
    // A prepared session was launched without a folder or sound switches, so they follow in a
    // message. Its lines must go to `take` first, or the ready line would be missed.
    if (prepared) {
      prepared.take = take
      prepared.write({
        action: 'start',
        directory,
        live: true,
        microphone: this.microphoneEnabled,
        systemAudio: this.systemEnabled,
      })
    }

    void recorder.ended.then((result) => {
      if (this.#recorder === recorder) this.#recorder = undefined
      const tooEarly = t('Recording stopped before it was ready')
      ready.reject(
        result instanceof Error
          ? new Error(t('Capture helper failed'), { cause: result })
          : new Error(tooEarly),
      )
      // Before it is ready, the rejection above makes `start` clean up, and during a stop `stop`
      // does. Only an end that neither of them awaits is reported here.
      if (!isReady || this.#isStopping) return
      this.breakOff()
      this.surroundings.onUnexpectedStop(
        new Error(t('Recording stopped unexpectedly; local files retained.')),
      )
    })
    const endWait = clock.after(startTime, () => {
      ready.reject(new Error(t('Recording did not start')))
      recorder.kill()
    })
    // The timer has to go on success too: left running, it would kill a healthy recording 40
    // seconds after its launch.
    await ready.promise.finally(endWait)
  }

  #takeLine(line: HelperLine, filmed: CaptureSource | MeetingWindow | undefined) {
    const { onAudioLevel, onCaptureStatus, onVideoStopped } = this.surroundings
    // A longer piece is dropped whole, while the rest of the line still counts. The limit of
    // 90,000 characters decodes to 67,500 bytes.
    if (typeof line.pcm === 'string' && line.pcm.length <= longestSound)
      this.hear(Buffer.from(line.pcm, 'base64'), soundSources(line))
    if (line.source) this.#choose(line.source)
    // A level of 1.7 arrives as 1 and one of -0.2 as 0; a missing one or NaN is not passed on.
    if (Number.isFinite(line.audioLevel)) onAudioLevel(Math.min(1, Math.max(0, line.audioLevel ?? 0)))
    if (line.captureStatus) onCaptureStatus(line.captureStatus)
    if (line.videoRecovered) {
      // Of one that was only chosen later, and then lost, nothing is known, but it is filmed.
      const known = filmed ?? this.#source ?? { sourceKind: 'window', appName: '', windowTitle: '' }
      // Only the window's id is replaced; its title and application stay known.
      this.#source = { ...known, windowId: line.windowId || 0 }
      onVideoStopped()
    }
    // Comes after the recovery, so a line that tells of both leaves no source.
    if (line.videoStopped) {
      this.audioOnly()
      onVideoStopped()
    }
  }

  /** Resolves once the helper has finished its files. */
  async stop() {
    const recorder = this.#recorder
    if (!recorder) return this.breakOff()
    // Set before the helper is told, so that its end isn't taken for an unexpected one.
    this.#isStopping = true
    recorder.stop()
    const late = Promise.withResolvers<'late'>()
    const endWait = this.#tools.clock.after(stopTime, () => late.resolve('late'))
    const result = await Promise.race([recorder.ended, late.promise])
    endWait()
    // Only exit code 0 is a clean end. Another code, an `Error` or 25 seconds without an end leads
    // to the kill below, which does nothing for the files but frees the recorder once the process
    // is gone.
    if (result === 0) return this.finish()
    recorder.kill()
    this.breakOff()
    throw new Error(
      result === 'late' ? t('Recording did not stop cleanly') : t('Recording failed; local audio retained'),
    )
  }

  async pause() {
    // The helper goes first: if it refuses, the live meeting isn't marked as paused while sound
    // still comes in.
    await this.#command('pause')
    this.liveMeeting?.setPaused(true)
  }

  async resume() {
    await this.#command('resume')
    this.liveMeeting?.setPaused(false)
  }

  #command(...command: Parameters<HelperSession['command']>) {
    const helper = this.#recorder ?? this.#prepared
    return helper ? helper.command(...command) : Promise.reject(new Error(t('Recording is not active')))
  }

  #choose(source: CaptureSource | MeetingWindow) {
    this.#source = source
    // Counts the same window chosen twice as well, which comparing sources would miss.
    this.#choices += 1
    this.surroundings.onVideoStopped()
  }

  /**
   * The choice comes as a `source` line, not as the answer to the command, so that line must be
   * handled before the answer. If the count goes from 2 to 3 meanwhile, the user chose; if it
   * stays 2, they cancelled and an earlier source remains.
   */
  async chooseWindow() {
    if (!this.#recorder && !this.#prepared) this.#prepare()
    const before = this.#choices
    await this.#command('choose')
    const hasChosen = this.#choices !== before
    // With nothing to film, a session that was opened just for choosing is killed.
    if (!hasChosen && !this.videoEnabled) this.audioOnly()
    return hasChosen
  }

  #prepare() {
    const { clock, helper, microphone } = this.#tools
    const env = { TD_LIVE_TRANSCRIPTION_DEV: '0', KORVEL_CAPTURE_MICROPHONE: microphone().id }
    const prepared = new HelperSession(helper.start(['session'], env), clock, (line) => {
      if (line?.source) this.#choose(line.source)
    })
    this.#prepared = prepared
    void prepared.ended.then(() => {
      // A session that was taken over or dropped has left this field, and its end must not touch a
      // source chosen since.
      if (this.#prepared !== prepared) return
      this.#prepared = undefined
      this.#source = undefined
    })
  }

  async selectWindow(window: MeetingWindow) {
    // Zero and negative ids are refused because they have meanings of their own: 0 turns the
    // picture off, -1 is a whole screen.
    if (!Number.isInteger(window.windowId) || window.windowId <= 0)
      throw new Error(t('Meeting window unavailable'))
    // If a running helper refuses the window, this throws and the old source stays.
    await this.#recorder?.command('video', window.windowId)
    this.audioOnly()
    this.#choose(window)
  }

  async selectDetected(appName: string, windowTitle: string) {
    const { windows } = await this.#tools.lookForCalls()
    const platform = windowPlatform({ appName, windowTitle })
    const window = platform && detectedWindow({ key: '', platform, appName, windowTitle }, windows)
    // A window that can't be found among those open now leaves the choice to the user.
    await (window ? this.selectWindow(window) : this.changeVideo(true))
  }

  async changeVideo(isOn: boolean) {
    if (isOn) return void (await this.chooseWindow())
    await this.#recorder?.command('video', 0)
    this.audioOnly()
  }

  async changeAudio(source: 'microphone' | 'system-audio', isOn: boolean) {
    // The setting changes only after a running helper has followed. Without one, it just waits for
    // the next start.
    await this.#recorder?.command(source, isOn ? 1 : 0)
    if (source === 'microphone') this.microphoneEnabled = isOn
    else this.systemEnabled = isOn
  }

  /**
   * Doesn't tell a running recorder, so whoever turns the picture off sends it `video` with 0
   * first.
   */
  audioOnly() {
    const prepared = this.#prepared
    this.#prepared = undefined
    prepared?.kill()
    this.#source = undefined
  }
}

/** -1 stands for a whole screen, 0 for no picture. */
const windowIdOf = (source: CaptureSource | MeetingWindow | undefined) => (source ? source.windowId || -1 : 0)
const flag = (isOn: boolean) => (isOn ? '1' : '0')

function soundSources({ micPCM, computerPCM }: HelperLine): SoundSources | undefined {
  const isShort = (text: unknown): text is string => typeof text === 'string' && text.length <= longestSound
  // Both or neither: if one is missing or too long, the mixed sound is heard without its sources.
  if (!isShort(micPCM) || !isShort(computerPCM)) return undefined
  return { mic: Buffer.from(micPCM, 'base64'), computer: Buffer.from(computerPCM, 'base64') }
}
