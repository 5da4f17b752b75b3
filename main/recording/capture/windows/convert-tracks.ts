import { randomUUID } from 'node:crypto'
import { readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunTool } from '../../../run-tool.ts'
import { t } from '../../../texts.ts'
import { runEncoder } from '../../encoder.ts'
import { tellOfFullDisk } from '../../full-disk.ts'
import { recorderFiles } from './recorder-files.ts'

const sound = (begins: number) => {
  // A computer that slept leaves a hole, of which only the time stamps tell.
  const filters = `aresample=async=1,adelay=${Math.round(begins * 1000)}:all=1`
  return ['-vn', '-af', filters, '-c:a', 'aac', '-b:a', '128k']
}

/** The options depend on the second of the recording in which the track begins. */
const tracks = {
  system: { result: 'system.m4a', options: sound },
  microphone: { result: 'microphone.m4a', options: sound },
  video: {
    result: 'video.mp4',
    options: (begins: number) => [
      '-an',
      // Without a rate, the encoder may take the recording for one of a thousand frames a second.
      '-vf',
      `fps=15,tpad=start_duration=${begins}`,
      '-c:v',
      'libx264',
      '-preset',
      'veryfast',
      '-crf',
      '28',
      '-pix_fmt',
      'yuv420p',
    ],
  },
}

/**
 * Makes of the recorders' files what a Mac's helper leaves. What is there already isn't made again, and a track in which
 * nothing was recorded is left out.
 */
export async function convertTracks(folder: string, encoder: string | undefined, run: RunTool) {
  if (!encoder) throw new Error(t('Windows media encoder is missing.'))
  for (const name of await readdir(folder))
    if (name.endsWith('.tmp')) await rm(join(folder, name), { force: true }).catch(() => {})

  for (const [track, { result, options }] of Object.entries(tracks)) {
    const files = await recorderFiles(folder, track as keyof typeof tracks)
    if (!files[0] || (await isThere(join(folder, result)))) continue
    // A name of its own: the program outlives an app that is killed.
    const unfinished = join(folder, `${result}-${randomUUID()}.tmp`)
    const list = join(folder, `${track}-${randomUUID()}.txt.tmp`)
    const lines = files.flatMap(({ name, begins }, i) => {
      const next = files[i + 1]
      return [`file '${name}'`, ...(next ? [`duration ${(next.begins - begins).toFixed(3)}`] : [])]
    })
    const input = ['-protocol_whitelist', 'file,pipe', '-f', 'concat', '-i', list]
    const output = ['-movflags', '+faststart', '-abort_on', 'empty_output', '-f', 'mp4', unfinished]
    try {
      await writeFile(list, ['ffconcat version 1.0', ...lines, ''].join('\n')).catch(tellOfFullDisk)
      await runEncoder(run, encoder, [...input, ...options(files[0].begins), ...output])
      await rename(unfinished, join(folder, result))
    } catch (error) {
      // Its own verdict on what was recorded will always be the same: go on without the track.
      // On a full disk there is a track once there is room again.
      if (typeof (error as { code?: unknown }).code !== 'number') throw error
    } finally {
      for (const file of [list, unfinished]) await rm(file, { force: true }).catch(() => {})
    }
  }
}

const isThere = (file: string) =>
  stat(file).then(
    () => true,
    () => false,
  )
