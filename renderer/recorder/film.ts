const width = 1280
const height = 720
const framesPerSecond = 15
/** Milliseconds between two frames while nothing is filmed: each one costs the computer something. */
const restingTime = 1_000

/** Chromium's own way to a screen or window: it takes an id of the main process's choice, and no other wishes. */
const sourceOf = (id: string) =>
  ({
    mandatory: {
      chromeMediaSource: 'desktop',
      chromeMediaSourceId: id,
      maxWidth: 1920,
      maxHeight: 1080,
      maxFrameRate: framesPerSecond,
    },
  }) as MediaTrackConstraints

/** The recording's picture. It goes on in black while nothing is filmed, so that the source can change. */
export class Film {
  readonly stream: MediaStream
  readonly #canvas = Object.assign(document.createElement('canvas'), { width, height })
  readonly #screen = Object.assign(document.createElement('video'), { muted: true })
  readonly #ended: () => void
  #source: MediaStream | undefined
  #restsUntil = 0
  readonly #timer: ReturnType<typeof setInterval>

  constructor(ended: () => void) {
    this.#ended = ended
    this.#draw()
    // A hidden window gets no frames to draw in.
    this.#timer = setInterval(() => this.#draw(), 1000 / framesPerSecond)
    this.stream = this.#canvas.captureStream(framesPerSecond)
  }

  #draw() {
    const begin = performance.now()
    if (begin < this.#restsUntil) return
    const pen = this.#canvas.getContext('2d')
    if (!pen) return
    pen.fillRect(0, 0, width, height)
    this.#restsUntil = this.#source ? 0 : begin + restingTime
    const { videoWidth, videoHeight, readyState } = this.#screen
    if (!this.#source || readyState < HTMLMediaElement.HAVE_CURRENT_DATA || !videoWidth) return
    const scale = Math.min(width / videoWidth, height / videoHeight)
    const [shownWidth, shownHeight] = [videoWidth * scale, videoHeight * scale]
    pen.drawImage(this.#screen, (width - shownWidth) / 2, (height - shownHeight) / 2, shownWidth, shownHeight)
    const end = performance.now()
    // Half of the page's time is enough: the sound comes through here, too. The computer may have slept in between.
    this.#restsUntil = end + Math.min(end - begin, restingTime)
  }

  /** Films this screen or window from now on; none when it is null. */
  async show(id: string | null | undefined) {
    const source = id
      ? await navigator.mediaDevices.getUserMedia({ audio: false, video: sourceOf(id) })
      : undefined
    this.#release()
    this.#source = source
    this.#screen.srcObject = source ?? null
    source?.getVideoTracks()[0]?.addEventListener('ended', () => {
      if (this.#source !== source) return
      this.#release()
      this.#ended()
    })
    if (source) await this.#screen.play()
  }

  #release() {
    for (const track of this.#source?.getTracks() ?? []) track.stop()
    this.#source = undefined
    // What was filmed last goes at once.
    this.#restsUntil = 0
  }

  end() {
    clearInterval(this.#timer)
    this.#release()
  }
}
