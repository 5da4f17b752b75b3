import type {
  CaptureBridge,
  CaptureCommand,
  CaptureStart,
  CaptureTrack,
  RecorderFile,
} from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'
import { Film } from './film.ts'
import { type LiveSound, startLiveSound } from './live-sound.ts'
import { SoundSource } from './sound-source.ts'
import { pictureFormat, soundFormat, TrackRecorder } from './track-recorder.ts'

const checkInterval = 100

/** One recording, from "start" to "stop". */
class Recording {
  readonly #bridge: CaptureBridge
  // Nobody listens to it: larger blocks outlast the moments in which the computer has no time.
  readonly #context = new AudioContext({ latencyHint: 'playback' })
  readonly #sounds: Record<'microphone' | 'system-audio', SoundSource>
  readonly #film: Film
  readonly #begins: number
  #recorders: TrackRecorder[] = []
  /** The one whose sound is recorded. */
  #speaker: string | undefined
  #live: LiveSound | undefined
  #timer: ReturnType<typeof setInterval> | undefined
  /** The pieces of a track leave the page in their order. Sound doesn't wait for the picture. */
  readonly #sent = new Map<CaptureTrack, Promise<void>>()
  /** Settles with the newest piece and all before it. */
  #saved: Promise<unknown> = Promise.resolve()
  #failure: Error | undefined
  #isStopping = false
  /** Recorded seconds until the last pause, and since when it goes on. */
  #elapsed = 0
  #since: number | undefined

  constructor(bridge: CaptureBridge, { microphone, systemAudio, begins }: CaptureStart) {
    this.#bridge = bridge
    this.#begins = begins
    this.#sounds = {
      microphone: new SoundSource(this.#context, microphone),
      'system-audio': new SoundSource(this.#context, systemAudio),
    }
    this.#film = new Film(() => bridge.event('video-ended', undefined))
  }

  #now = () =>
    this.#begins + this.#elapsed + (this.#since === undefined ? 0 : (performance.now() - this.#since) / 1000)

  async start(source: string | undefined) {
    const asked = performance.now()
    const [sound, picture] = [soundFormat(), pictureFormat()]
    await this.reconnect()
    if (!this.#sounds['system-audio'].hasDevice)
      throw new Error('Windows system audio is unavailable. Check your output device and try again.')
    await this.#context.resume()
    const { microphone, 'system-audio': computer } = this.#sounds
    // Without it there is no live transcript, but the recording is whole.
    this.#live = await startLiveSound(microphone.output, computer.output, (frame) =>
      this.#bridge.event('pcm', frame),
    ).catch(() => undefined)
    // A window that has gone meanwhile costs the picture, not the recording.
    if (source) await this.show(source).catch(() => this.#bridge.event('video-ended', undefined))

    this.#since = performance.now()
    // What another page began has gone on while the devices were opened.
    if (this.#begins > 0) this.#elapsed = (this.#since - asked) / 1000
    const record = (track: CaptureTrack, stream: MediaStream, options: MediaRecorderOptions) => {
      const deliver = (file: RecorderFile, piece: Blob) => this.#deliver(file, piece)
      this.#recorders.push(new TrackRecorder({ track, stream, options, elapsed: this.#now, deliver }))
    }
    record('system', computer.output, sound)
    record('microphone', microphone.output, sound)
    record('video', this.#film.stream, picture)
    this.#timer = setInterval(() => this.#check(), checkInterval)
    navigator.mediaDevices.addEventListener('devicechange', this.#tellOfDevices)
    // Until the start is answered, nobody can ask for another device: what changed meanwhile is told again.
    setTimeout(this.#tellOfDevices)
  }

  #check() {
    // A loudspeaker that fails may silence all that a page hears, its microphone included.
    for (const context of [this.#context, this.#live?.context])
      if (context?.state === 'suspended') void context.resume().catch(() => {})
    for (const recorder of this.#recorders) recorder.check()
    this.#bridge.event('level', this.#since === undefined ? 0 : this.#sounds.microphone.level)
  }

  #tellOfDevices = () => {
    if (!this.#isStopping) this.#bridge.event('devices-changed', undefined)
  }

  /** Waits for no answer: on a busy computer, piece after piece would pile up here, and be lost with the page. */
  #deliver(file: RecorderFile, piece: Blob) {
    const before = this.#sent.get(file.track)
    const sent = Promise.withResolvers<void>()
    this.#sent.set(file.track, sent.promise)
    const save = async () => {
      try {
        const bytes = new Uint8Array(await piece.arrayBuffer())
        await before
        const saved = this.#bridge.chunk(file, bytes)
        sent.resolve()
        await saved
      } catch (error) {
        sent.resolve()
        this.#failure ??= error instanceof Error ? error : new Error(String(error))
        if (!this.#isStopping) this.#bridge.event('error', this.#failure.message)
      }
    }
    const [earlier, saved] = [this.#saved, save()]
    this.#saved = saved.then(() => earlier)
  }

  /**
   * Looks for sounds that have no device, and follows the computer's to another loudspeaker. One that can't be had is
   * silence.
   */
  async reconnect() {
    const { microphone, 'system-audio': computer } = this.#sounds
    const { mediaDevices } = navigator
    const speaker = await findSpeaker()
    if (!computer.hasDevice || speaker !== this.#speaker) {
      // The computer's sound comes only with a picture, which nobody needs.
      const screen = await mediaDevices.getDisplayMedia({ audio: true, video: true }).catch(() => undefined)
      for (const track of screen?.getVideoTracks() ?? []) track.stop()
      const tracks = screen?.getAudioTracks() ?? []
      if (tracks.length > 0) {
        computer.connect(new MediaStream(tracks), this.#tellOfDevices)
        this.#speaker = speaker
      }
    }
    if (!microphone.hasDevice) {
      const voice = await mediaDevices.getUserMedia({ audio: true, video: false }).catch(() => undefined)
      if (voice) microphone.connect(voice, this.#tellOfDevices)
    }
    this.#bridge.event('sounds', { microphone: microphone.hasDevice, systemAudio: computer.hasDevice })
  }

  show = (source: string | null) => this.#film.show(source)

  setOn(sound: 'microphone' | 'system-audio', isOn: boolean) {
    this.#sounds[sound].isOn = isOn
  }

  pause() {
    if (this.#since !== undefined) this.#elapsed += (performance.now() - this.#since) / 1000
    this.#since = undefined
    this.#live?.setPaused(true)
    for (const recorder of this.#recorders) recorder.pause()
  }

  resume() {
    this.#since ??= performance.now()
    this.#live?.setPaused(false)
    for (const recorder of this.#recorders) recorder.resume()
  }

  async stop() {
    this.#isStopping = true
    // First of all: a busy computer takes seconds for the rest, and nothing said meanwhile belongs to the recording.
    this.#live?.setPaused(true)
    await Promise.all(this.#recorders.map((recorder) => recorder.stop()))
    await this.#saved
    this.release()
    if (this.#failure) throw this.#failure
  }

  release() {
    this.#isStopping = true
    clearInterval(this.#timer)
    navigator.mediaDevices.removeEventListener('devicechange', this.#tellOfDevices)
    for (const recorder of this.#recorders) void recorder.stop()
    this.#film.end()
    for (const sound of Object.values(this.#sounds)) sound.disconnect()
    void this.#live?.end()
    void this.#context.close()
  }
}

/** The name of the loudspeaker that the computer plays on. */
async function findSpeaker() {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => [])
  return devices.find(({ kind, deviceId }) => kind === 'audiooutput' && deviceId === 'default')?.label
}

/** Answers the main process's commands, one after another. Windows and devices may take long: they come beside the rest. */
export function createRecorder(bridge: CaptureBridge) {
  let recording: Recording | undefined
  const queues = { video: Promise.resolve(), reconnect: Promise.resolve(), rest: Promise.resolve() }

  async function start(value: CaptureStart) {
    const started = new Recording(bridge, value)
    try {
      await started.start(value.source)
      recording = started
    } catch (error) {
      started.release()
      throw error
    }
  }

  function run(command: CaptureCommand): unknown {
    if (command.action === 'start') return start(command.value)
    if (!recording) throw new Error('Recording is not active')
    switch (command.action) {
      case 'video':
        return recording.show(command.value)
      case 'microphone':
      case 'system-audio':
        return recording.setOn(command.action, command.value)
      case 'pause':
        return recording.pause()
      case 'resume':
        return recording.resume()
      case 'reconnect':
        return recording.reconnect()
      case 'stop': {
        const ended = recording
        recording = undefined
        return ended.stop()
      }
      default:
        throw new Error('Invalid recording command')
    }
  }

  async function answer(command: CaptureCommand) {
    try {
      bridge.result(command.id, (await run(command)) ?? null)
    } catch (error) {
      bridge.result(command.id, null, messageOf(error))
    }
  }

  return function obey(command: CaptureCommand) {
    const { action } = command
    const queue = action === 'video' || action === 'reconnect' ? action : 'rest'
    queues[queue] = queues[queue].then(() => answer(command))
  }
}
