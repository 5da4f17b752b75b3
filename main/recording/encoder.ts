import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { App } from 'electron'
import type { RunTool } from '../run-tool.ts'
import { fullDisk, tellOfFullDisk } from './full-disk.ts'

const patience = 60 * 60_000

/** FFmpeg: in the installed app its own, beside the archive; otherwise the one that TANDELO_FFMPEG names, or on PATH. */
export function findEncoder(
  app: Pick<App, 'isPackaged' | 'getAppPath'>,
  { env, platform }: { env: NodeJS.ProcessEnv; platform: NodeJS.Platform },
) {
  const name = platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg'
  const unpacked = app.getAppPath().replace(/app\.asar$/, 'app.asar.unpacked')
  const places = app.isPackaged
    ? [join(unpacked, 'native/bin', name)]
    : env.TANDELO_FFMPEG
      ? [env.TANDELO_FFMPEG]
      : (env.PATH ?? '').split(delimiter).map((folder) => join(folder, name))
  return places.find((place) => existsSync(place))
}

/** Asks nothing, replaces what an earlier run left, and fails on a full disk as well. */
export const runEncoder = (run: RunTool, encoder: string, args: readonly string[]) =>
  run(encoder, ['-nostdin', '-y', '-v', 'error', ...args], { patience, failsWith: fullDisk }).catch(
    tellOfFullDisk,
  )
