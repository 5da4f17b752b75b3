import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const places = {
  chromium: {
    setting: 'TANDELO_CHROMIUM',
    names: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'msedge'],
    known: [
      '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
      '/Applications/Chromium.app/Contents/MacOS/Chromium',
      'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
      'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
    ],
  },
  ffmpeg: { setting: 'TANDELO_FFMPEG', names: ['ffmpeg'], known: [] },
} satisfies Record<string, { setting: string; names: string[]; known: string[] }>

// Known from the start: what stands in for Electron may pass for another system later on.
const suffix = process.platform === 'win32' ? '.exe' : ''

/** Finds an installed program: the one the setting names, else the first on PATH or in a well-known place. */
export function findProgram(program: keyof typeof places) {
  const { env } = process
  const { setting, names, known } = places[program]
  const chosen = env[setting]
  if (chosen) return isExecutable(chosen) ? chosen : undefined
  const onPath = (env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap((folder) => names.map((name) => join(folder, name + suffix)))
  return [...onPath, ...known].find(isExecutable)
}

function isExecutable(file: string) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}
