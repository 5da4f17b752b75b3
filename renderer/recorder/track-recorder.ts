import type { CaptureTrack, RecorderFile } from '#bridge/contract.ts'

const pieceTime = 1_000
/** After the computer has slept, a recorder may say that it records and deliver nothing more. */
const longestSilence = 5_000

type Options = {
  track: CaptureTrack
  stream: MediaStream
  options: MediaRecorderOptions
  /** Seconds recorded so far. */
  elapsed: () => number
  deliver: (file: RecorderFile, piece: Blob) => void
}

const formats = {
  sound: { mimeType: 'audio/webm;codecs=opus', audioBitsPerSecond: 128_000 },
  // VP8 would keep two processor cores busy at this size, and leave the sound gaps on a computer that has no others.
  picture: { mimeType: 'video/webm;codecs=vp9', videoBitsPerSecond: 2_000_000 },
}

export const soundFormat = () => requireFormat(formats.sound)
export const pictureFormat = () => requireFormat(formats.picture)

function requireFormat(format: MediaRecorderOptions & { mimeType: string }) {
  if (MediaRecorder.isTypeSupported(format.mimeType)) return format
  throw new Error('This Windows installation does not support the recording codec.')
}

/** Records one track in pieces of a second. A recorder that fails or falls silent is replaced by another one. */
export class TrackRecorder {
  readonly #options: Options
  #recorder: MediaRecorder | undefined
  #lastPiece = 0
  #patience = longestSilence
  #isPaused = false

  constructor(options: Options) {
    this.#options = options
    this.#start()
  }

  #start() {
    const { track, stream, options, elapsed, deliver } = this.#options
    const recorder = new MediaRecorder(stream, options)
    const file: RecorderFile = { track, id: Date.now(), begins: elapsed() }
    recorder.addEventListener('dataavailable', ({ data }) => {
      this.#lastPiece = performance.now()
      if (data.size === 0) return
      this.#patience = longestSilence
      deliver(file, data)
    })
    recorder.addEventListener('error', () => this.#replace(recorder))
    recorder.start(pieceTime)
    this.#lastPiece = performance.now()
    this.#recorder = recorder
    if (this.#isPaused) recorder.pause()
  }

  #replace(broken: MediaRecorder) {
    if (this.#recorder !== broken) return
    this.#recorder = undefined
    if (broken.state !== 'inactive') broken.stop()
    this.#start()
  }

  /** Call it now and then. */
  check() {
    const recorder = this.#recorder
    if (!recorder || this.#isPaused || performance.now() - this.#lastPiece <= this.#patience) return
    // A busy computer can take longer to begin with a picture: replaced as soon each time, it would never come.
    if (this.#options.track === 'video') this.#patience *= 2
    this.#replace(recorder)
  }

  pause() {
    this.#isPaused = true
    if (this.#recorder?.state === 'recording') this.#recorder.pause()
  }

  resume() {
    this.#isPaused = false
    this.#lastPiece = performance.now()
    if (this.#recorder?.state === 'paused') this.#recorder.resume()
  }

  /** Resolves once the last piece has been delivered. */
  async stop() {
    const recorder = this.#recorder
    this.#recorder = undefined
    if (!recorder || recorder.state === 'inactive') return
    const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }))
    recorder.stop()
    await stopped
  }
}
