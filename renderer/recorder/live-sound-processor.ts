/** Runs beside the page, in the browser's audio thread, whose names TypeScript doesn't know. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

/** Samples in one message: a tenth of a second. */
const messageLength = 1_600

const asInteger = (sample: number) => Math.max(-1, Math.min(1, sample)) * 32_767

/** Mixes microphone and computer for the live transcript, and keeps each of them beside the mix. */
class LiveSoundProcessor extends AudioWorkletProcessor {
  #isPaused = false
  #length = 0
  #blocks = this.#emptyBlocks()

  constructor() {
    super()
    this.port.onmessage = ({ data }) => {
      this.#isPaused = data
      if (data) this.#send()
    }
  }

  #emptyBlocks() {
    return {
      pcm: new Int16Array(messageLength),
      mic: new Int16Array(messageLength),
      computer: new Int16Array(messageLength),
    }
  }

  #send() {
    if (this.#length === 0) return
    const { pcm, mic, computer } = this.#blocks
    const length = this.#length
    const pieces = [pcm, mic, computer].map((samples) => new Uint8Array(samples.slice(0, length).buffer))
    this.port.postMessage(
      pieces,
      pieces.map(({ buffer }) => buffer),
    )
    this.#length = 0
  }

  process(inputs: Float32Array[][]) {
    const [microphone, computer] = inputs.map(([channel]) => channel)
    const length = (microphone ?? computer)?.length ?? 0
    if (this.#isPaused) return true
    for (let i = 0; i < length; i += 1) {
      const mic = microphone?.[i] ?? 0
      const other = computer?.[i] ?? 0
      this.#blocks.pcm[this.#length] = asInteger((mic + other) / 2)
      this.#blocks.mic[this.#length] = asInteger(mic)
      this.#blocks.computer[this.#length] = asInteger(other)
      this.#length += 1
      if (this.#length === messageLength) this.#send()
    }
    return true
  }
}

registerProcessor('live-sound', LiveSoundProcessor)
