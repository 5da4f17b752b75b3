/*
 * Checks with a pretended encoder that a full disk makes the conversion fail, and leaves the
 * folder as it was.
 */
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { convertTracks } from './convert-tracks.ts'

test('a full disk costs no track: its recording waits for room', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tracks-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await writeFile(join(folder, 'system-1-0.000.webm'), 'sound')
  const kept = await readdir(folder)
  const run = vi.fn(async (): Promise<string> => {
    // A numeric exit code alone would let the conversion go on without the track, so the disk must
    // be recognised despite it.
    throw Object.assign(new Error('Command failed'), { code: 228, stderr: 'system: No space left on device' })
  })
  await expect(convertTracks(folder, 'ffmpeg', run)).rejects.toThrow('Check available disk space.')
  expect(run).toHaveBeenCalledOnce()
  expect(await readdir(folder)).toEqual(kept)
})
