import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { writeMarks } from '#local/capture/sound-marks.ts'
import { findProgram } from './find-program.ts'

const root = fileURLToPath(new URL('..', import.meta.url))
const cache = join(root, 'node_modules/.cache')
mkdirSync(cache, { recursive: true })

/** Where `npm run call` tells the desktop apps of this checkout that a call goes on. */
export const playedCallFile = join(cache, 'played-call.json')

/** Lets a desktop app believe in played calls. Without FFmpeg nothing could be recorded of them. */
export async function settingsForPlayedCalls(): Promise<NodeJS.ProcessEnv> {
  const ffmpeg = findProgram('ffmpeg')
  // Windows itself can't run the pretended tools.
  if (!ffmpeg || process.platform === 'win32') return {}
  const sound = join(cache, 'played-sound.wav')
  if (!existsSync(sound)) await writeMarks(sound, 120, 'system', { ffmpeg })
  return {
    TANDELO_PLAYED_CALL: playedCallFile,
    TANDELO_SYSTEM_TOOLS: join(root, 'local/capture/system-tools'),
    TANDELO_PLAYED_SOUND: sound,
    TANDELO_FFMPEG: ffmpeg,
  }
}
