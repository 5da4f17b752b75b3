import {
  closeSync,
  existsSync,
  fdatasyncSync,
  fstatSync,
  ftruncateSync,
  openSync,
  readSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { tellOfFullDisk } from '../full-disk.ts'

/** 16,000 samples of two bytes. */
export const bytesPerSecond = 32_000
const longest = 4 * 60 * 60 * bytesPerSecond

/**
 * All live sound of a recording, in `live.pcm` of its folder: written before anybody hears it, read again after every
 * outage. A journal that lacks something is marked, and never opened again: all later words would have wrong times.
 */
export function openAudioJournal(directory: string) {
  const marker = join(directory, 'live-audio-error')
  if (existsSync(marker))
    throw new Error(
      'Live audio was not fully saved. Original recording retained; transcript recovery requires the original audio.',
    )
  const file = openSync(join(directory, 'live.pcm'), 'a+', 0o600)
  let length = fstatSync(file).size
  let isOpen = true
  if (length % 2 !== 0) {
    closeSync(file)
    throw new Error('Retained live audio is incomplete')
  }

  /** Runs what makes the journal longer. When that fails, it is marked. */
  function grow(bytes: number, write: () => void) {
    try {
      if (bytes % 2 !== 0 || length + bytes > longest)
        throw new Error('Live audio limit reached; recording retained')
      write()
      length += bytes
    } catch (error) {
      try {
        writeFileSync(marker, 'Incomplete PCM journal', { mode: 0o600 })
      } catch {
        // The disk may be full. The live meeting ends in any case.
      }
      tellOfFullDisk(error)
    }
  }

  return {
    /** In bytes. */
    length: () => length,
    append(sound: Uint8Array) {
      grow(sound.byteLength, () => {
        for (let written = 0; written < sound.byteLength; ) {
          const taken = writeSync(file, sound, written)
          if (taken === 0) throw new Error('Could not save live audio')
          written += taken
        }
      })
    },
    appendSilence(bytes: number) {
      grow(bytes, () => ftruncateSync(file, length + bytes))
    },
    read(position: number, bytes: number): Buffer {
      const sound = Buffer.allocUnsafe(bytes)
      if (readSync(file, sound, 0, bytes, position) !== bytes)
        throw new Error('Retained audio could not be read')
      return sound
    },
    flush: () => fdatasyncSync(file),
    close() {
      if (isOpen) closeSync(file)
      isOpen = false
    },
  }
}

export type AudioJournal = ReturnType<typeof openAudioJournal>
