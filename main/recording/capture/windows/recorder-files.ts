import { open, readdir, rm, truncate } from 'node:fs/promises'
import { join } from 'node:path'
import type { RecorderFile } from '#bridge/contract.ts'
import { t } from '../../../texts.ts'

/** "system-1766500000000-12.5.webm": whose sound it is, and where it belongs in the recording. */
const nameOf = ({ track, id, begins }: RecorderFile) => `${track}-${id}-${begins.toFixed(3)}.webm`

/** The files of one track, in their order. */
export async function recorderFiles(folder: string, track: RecorderFile['track']) {
  const names = await readdir(folder)
  return names
    .flatMap((name) => {
      const [, id, begins] = new RegExp(`^${track}-(\\d+)-(\\d+\\.\\d+)\\.webm$`).exec(name) ?? []
      return id && begins ? [{ name, id: Number(id), begins: Number(begins) }] : []
    })
    .sort((one, other) => one.begins - other.begins || one.id - other.id)
}

/**
 * Writes what the recorders of one recording deliver, piece by piece. When the disk is full, the picture goes: it takes
 * ten times the room of the sound.
 */
export function createRecorderFiles(folder: string, { onPictureLost }: { onPictureLost: () => void }) {
  const lengths = new Map<string, number>()
  let last: Promise<unknown> = Promise.resolve()
  let hasPicture = true

  async function write(name: string, bytes: Uint8Array) {
    const path = join(folder, name)
    const length = lengths.get(name) ?? 0
    const file = await open(path, length === 0 ? 'w' : 'r+', 0o600)
    try {
      for (let done = 0; done < bytes.byteLength; ) {
        const { bytesWritten } = await file.write(bytes, done, bytes.byteLength - done, length + done)
        done += bytesWritten
      }
      lengths.set(name, length + bytes.byteLength)
    } finally {
      await file.close()
    }
  }

  async function dropPicture() {
    hasPicture = false
    onPictureLost()
    for (const { name } of await recorderFiles(folder, 'video')) await rm(join(folder, name), { force: true })
  }

  async function add(file: RecorderFile, bytes: Uint8Array) {
    if (file.track === 'video' && !hasPicture) return
    const name = nameOf(file)
    try {
      await write(name, bytes)
    } catch (cause) {
      if (hasPicture) await dropPicture()
      if (file.track === 'video') return
      try {
        // What was written of the piece would hide all that follows it.
        await truncate(join(folder, name), lengths.get(name) ?? 0).catch(() => {})
        await write(name, bytes)
      } catch {
        throw new Error(t('Unable to save recording. Check available disk space.'), { cause })
      }
    }
  }

  return {
    /** Resolves once the piece is in its file. Pieces are written in the order in which they come. */
    append(file: RecorderFile, bytes: Uint8Array) {
      const added = last.then(() => add(file, bytes))
      last = added.catch(() => {})
      return added
    },
    /** Resolves once everything is written. */
    async settled() {
      await last
    },
    dropPicture,
  }
}

export type RecorderFiles = ReturnType<typeof createRecorderFiles>
