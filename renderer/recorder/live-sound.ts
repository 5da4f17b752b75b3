import type { LiveAudioFrame } from '#bridge/contract.ts'
import processorUrl from './live-sound-processor.ts?worker&url'

/** What the live transcription listens at. */
const sampleRate = 16_000

/** Hands on both sounds as they come, in small pieces. */
export async function startLiveSound(
  microphone: MediaStream,
  computer: MediaStream,
  take: (frame: LiveAudioFrame) => void,
) {
  const context = new AudioContext({ sampleRate, latencyHint: 'playback' })
  await context.audioWorklet.addModule(processorUrl)
  const processor = new AudioWorkletNode(context, 'live-sound', { numberOfInputs: 2, channelCount: 1 })
  context.createMediaStreamSource(microphone).connect(processor, 0, 0)
  context.createMediaStreamSource(computer).connect(processor, 0, 1)
  // Nothing is heard of it; but what leads nowhere isn't processed.
  processor.connect(context.destination)
  processor.port.onmessage = ({ data: [pcm, mic, computer] }: MessageEvent<Uint8Array[]>) => {
    if (pcm && mic && computer) take({ pcm, mic, computer })
  }
  await context.resume()
  return {
    context,
    setPaused: (isPaused: boolean) => processor.port.postMessage(isPaused),
    async end() {
      processor.port.postMessage(true)
      await context.close()
    },
  }
}

export type LiveSound = Awaited<ReturnType<typeof startLiveSound>>
