import { closeSync, constants, fstatSync, ftruncateSync, openSync, readSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import type { SoundSources } from '../equipment/live-meeting.ts'
import { type CreateVoiceDetector, frameBytes } from './voice-detector.ts'

const framesPerSecond = 50
const mostFrames = 4 * 60 * 60 * framesPerSecond
/** Each write costs more than the classification of its frames, so a second's frames share one. */
const framesPerWrite = framesPerSecond

/** Marks of a frame. Zero: nobody listened to both sources all the time. */
const classified = 4
const microphoneVoice = 1
const computerVoice = 2

/** Where the words of a span came from: the user's microphone or the computer, which plays the others. */
export type SourceHint = 'mic' | 'computer' | 'mixed' | 'unknown'

/**
 * Notes for every 20 milliseconds of the audio journal who was heard, one byte each, also in `live-sources.bin` of
 * the recording's folder. `journalLength` is asked once the detectors are there: sound goes on meanwhile.
 */
export async function openLiveAudioSources(
  directory: string,
  journalLength: () => number,
  createDetector: CreateVoiceDetector,
) {
  const microphone = await createDetector('aggressive')
  const computer = await createDetector('aggressive').catch((error) => {
    microphone.destroy()
    throw error
  })
  // Nothing may wait between here and the end, or frames would shift against the journal.
  const length = journalLength()
  const marks = new Uint8Array(mostFrames)
  let count = Math.min(mostFrames, Math.floor(length / frameBytes))
  let written = count
  const file = openSync(
    join(directory, 'live-sources.bin'),
    // Appending would ignore positions, and "w" would empty the file.
    constants.O_RDWR | constants.O_CREAT,
    0o600,
  )
  readSync(file, marks, 0, Math.min(count, fstatSync(file).size), 0)
  ftruncateSync(file, count)

  const microphoneFrame = new Uint8Array(frameBytes)
  const computerFrame = new Uint8Array(frameBytes)
  let filled = length % frameBytes
  /** Both sources are known since the frame began. */
  let isKnown = filled === 0

  function markOf() {
    if (!isKnown) return 0
    const own = microphone.hear(microphoneFrame)
    const others = computer.hear(computerFrame)
    if (own === 'unclear' || others === 'unclear') return 0
    return classified + (own === 'voice' ? microphoneVoice : 0) + (others === 'voice' ? computerVoice : 0)
  }

  function write() {
    while (written < count) {
      const taken = writeSync(file, marks, written, count - written, written)
      if (taken === 0) throw new Error('Source journal unavailable')
      written += taken
    }
  }

  return {
    /** Takes the sound that the journal has just grown by. */
    process(bytes: number, sources?: SoundSources) {
      const { mic, computer } = sources ?? {}
      const isUsable = mic?.byteLength === bytes && computer?.byteLength === bytes
      for (let taken = 0; taken < bytes && count < mostFrames; ) {
        const part = Math.min(frameBytes - filled, bytes - taken)
        if (isUsable) {
          microphoneFrame.set(mic.subarray(taken, taken + part), filled)
          computerFrame.set(computer.subarray(taken, taken + part), filled)
        } else isKnown = false
        taken += part
        filled += part
        if (filled < frameBytes) break
        marks[count] = markOf()
        count += 1
        filled = 0
        isKnown = true
      }
      if (count - written >= framesPerWrite) write()
    },
    /** Of a span in seconds from the journal's beginning. */
    hint(start: number, end: number): SourceHint {
      if (!Number.isFinite(start) || !Number.isFinite(end) || start < 0) return 'unknown'
      // Times of whole frames come as fractions that aren't quite whole.
      const tolerance = 1e-7
      if ((end - start) * framesPerSecond < 3 - tolerance) return 'unknown'
      const from = Math.floor(start * framesPerSecond + tolerance)
      const to = Math.ceil(end * framesPerSecond - tolerance)
      if (to > count) return 'unknown'
      let own = 0
      let others = 0
      for (const mark of marks.subarray(from, to)) {
        if (mark === 0) return 'unknown'
        if (mark & microphoneVoice) own += 1
        if (mark & computerVoice) others += 1
      }
      if (own > 0 && others > 0) return 'mixed'
      if (own >= 3) return 'mic'
      return others >= 3 ? 'computer' : 'unknown'
    },
    destroy() {
      try {
        write()
      } finally {
        closeSync(file)
        microphone.destroy()
        computer.destroy()
      }
    },
  }
}

export type LiveAudioSources = Awaited<ReturnType<typeof openLiveAudioSources>>
