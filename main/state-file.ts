import { readFileSync } from 'node:fs'
import { readFile, rename, writeFile } from 'node:fs/promises'
import { ignoreMissing } from './ignore-missing.ts'

/**
 * A small JSON file that only its user may read. A write replaces it as a whole, and writes follow one another: two
 * at once would share the temporary file.
 */
export function createStateFile(path: string) {
  let lastWrite: Promise<unknown> = Promise.resolve()

  return {
    /** What was written last; undefined when there is no file yet. Rejects when it can't be read. */
    async read(): Promise<unknown> {
      await lastWrite
      const text = await readFile(path, 'utf8').catch(ignoreMissing)
      return text === undefined ? undefined : JSON.parse(text)
    },
    /** What the start of the app can't wait for. Undefined, too, when it can't be read. */
    readAtOnce(): unknown {
      try {
        return JSON.parse(readFileSync(path, 'utf8'))
      } catch {
        return undefined
      }
    },
    write(value: unknown): Promise<void> {
      const text = JSON.stringify(value)
      const write = lastWrite.then(async () => {
        // Without the flush, a power cut could leave an empty file in place of the old one.
        await writeFile(`${path}.tmp`, text, { mode: 0o600, flush: true })
        await rename(`${path}.tmp`, path)
      })
      // A failure is told to whoever wrote; the next write begins all the same.
      lastWrite = write.catch(() => {})
      return write
    },
  }
}

export type StateFile = ReturnType<typeof createStateFile>
