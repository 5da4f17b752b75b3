/*
 * Looks for Chromium and FFmpeg with findProgram and returns at once if both are there. Otherwise
 * it installs the missing ones with apt-get, or ends the process with advice.
 */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findProgram } from './find-program.ts'

/** Tests and figures need a real Chromium for the page, and the real FFmpeg for recordings. */
export function installTestPrograms() {
  const missing = (['chromium', 'ffmpeg'] as const).filter((program) => !findProgram(program))
  if (missing.length === 0) return
  const names = missing.join(' and ')
  const settings = missing.map((program) => `TANDELO_${program.toUpperCase()}`).join(' and ')
  const advice = `Install ${names}, or name where they are in ${settings}.`
  // apt-get needs root. Windows has no getuid, so the comparison with undefined leads to the
  // advice there, too.
  if (!existsSync('/usr/bin/apt-get') || process.getuid?.() !== 0) {
    console.error(`This needs ${names}, which this computer doesn't have. ${advice}`)
    process.exit(1)
  }
  console.log(`Installing ${names}, which this needs …`)
  const { status, stdout } = spawnSync(
    `(apt-get update && apt-get install -y --no-install-recommends ${missing.join(' ')}) 2>&1`,
    { shell: true, encoding: 'utf8', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } },
  )
  // Success of apt-get alone isn't enough: findProgram has to find them as well.
  if (status === 0 && missing.every((program) => findProgram(program))) return
  console.error(`${stdout}\nThe system could not install ${names}; its reason stands above. ${advice}`)
  process.exit(1)
}
