/**
 * One of the two sounds of a recording. Its way to the recorders stands from the first moment on and never ends; what
 * is heard on it comes and goes. Without a device it is silence.
 */
export class SoundSource {
  /** What is recorded. */
  readonly output: MediaStream
  readonly #context: AudioContext
  readonly #volume: GainNode
  readonly #meter: AnalyserNode
  #device: { stream: MediaStream; node: AudioNode } | undefined

  constructor(context: AudioContext, isOn: boolean) {
    this.#context = context
    this.#volume = context.createGain()
    this.#meter = context.createAnalyser()
    this.#meter.fftSize = 256
    const output = context.createMediaStreamDestination()
    output.channelCount = 1
    this.#volume.connect(output)
    this.#volume.connect(this.#meter)
    // A volume that has lost its only source hands on nothing, not even silence: what comes next would be recorded too early.
    const silence = context.createConstantSource()
    silence.offset.value = 0
    silence.connect(this.#volume)
    silence.start()
    this.output = output.stream
    this.isOn = isOn
  }

  set isOn(isOn: boolean) {
    this.#volume.gain.value = isOn ? 1 : 0
  }

  get hasDevice() {
    return this.#device !== undefined
  }

  /** The loudest moment of the last few milliseconds, from 0 to 1. */
  get level() {
    const samples = new Uint8Array(this.#meter.fftSize)
    this.#meter.getByteTimeDomainData(samples)
    return samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample - 128) / 128), 0)
  }

  /** Hears this from now on. `ended` is called when the device goes. */
  connect(stream: MediaStream, ended: () => void) {
    this.disconnect()
    const node = this.#context.createMediaStreamSource(stream)
    node.connect(this.#volume)
    const device = { stream, node }
    this.#device = device
    for (const track of stream.getAudioTracks()) {
      track.addEventListener('ended', () => {
        if (this.#device !== device) return
        this.disconnect()
        ended()
      })
    }
  }

  disconnect() {
    const device = this.#device
    this.#device = undefined
    device?.node.disconnect()
    for (const track of device?.stream.getTracks() ?? []) track.stop()
  }
}
