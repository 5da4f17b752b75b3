import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { App } from 'electron'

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
