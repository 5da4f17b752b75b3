import { bytesPerSecond } from './audio-journal.ts'
import { type CreateVoiceDetector, frameBytes } from './voice-detector.ts'

const quietAfter = 60 * bytesPerSecond

/** Notices when nobody has said anything for a minute. Whatever isn't clearly silence counts as voice. */
export async function createLiveSpeech(createDetector: CreateVoiceDetector) {
  const detector = await createDetector('normal')
  const frame = new Uint8Array(frameBytes)
  let filled = 0
  /** Bytes since the last voice. */
  let silence = 0

  return {
    process(sound: Uint8Array) {
      for (let taken = 0; taken < sound.byteLength; ) {
        const part = sound.subarray(taken, taken + frameBytes - filled)
        frame.set(part, filled)
        taken += part.byteLength
        filled += part.byteLength
        if (filled < frameBytes) break
        filled = 0
        silence = detector.hear(frame) === 'silence' ? silence + frameBytes : 0
      }
    },
    /** Takes silence without listening to it. */
    skip(bytes: number) {
      silence += bytes
    },
    /** For how many bytes it has been quiet, after that minute. Undefined while it isn't. */
    quietFor: () => (silence >= quietAfter ? silence - quietAfter : undefined),
    destroy: detector.destroy,
  }
}

export type LiveSpeech = Awaited<ReturnType<typeof createLiveSpeech>>
