/** 20 milliseconds of sound. */
export const frameBytes = 640

type Heard = 'voice' | 'silence' | 'unclear'

/** Tells voice from silence, one frame after the other. */
type VoiceDetector = {
  hear: (frame: Uint8Array) => Heard
  destroy: () => void
}

/** An aggressive one takes less for voice. */
export type CreateVoiceDetector = (mode: 'normal' | 'aggressive') => Promise<VoiceDetector>

export const createVoiceDetector: CreateVoiceDetector = async (mode) => {
  const { default: loadDetector } = await import('@ozymandiasthegreat/vad')
  const Detector = await loadDetector()
  const detector = new Detector(mode === 'normal' ? 0 : 2, 16_000)
  // The detector reads the whole buffer behind what it is given.
  const samples = new Int16Array(frameBytes / 2)
  const bytes = new Uint8Array(samples.buffer)
  return {
    hear(frame) {
      bytes.set(frame)
      const answer = detector.processFrame(samples)
      return answer === 1 ? 'voice' : answer === 0 ? 'silence' : 'unclear'
    },
    destroy: () => detector.destroy(),
  }
}
