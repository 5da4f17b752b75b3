import { createHash } from 'node:crypto'
import { globSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { readBuildSettings } from './build-settings.ts'

const root = fileURLToPath(new URL('..', import.meta.url))

/** A build empties the page's folder, so this goes whenever somebody else built something. */
const stamp = join(root, 'out/renderer/.fingerprint')

/** Builds main process, bridge and page into `out/`, unless what stands there was made of the same sources. */
export async function buildApp() {
  const fingerprint = fingerprintSources(root, readBuildSettings())
  if (readStamp() === fingerprint) return
  rmSync(stamp, { force: true })
  const { build } = await import('electron-vite')
  const { NODE_ENV } = process.env
  await build({ root, logLevel: 'error' })
  // The build sets this for good, and whatever this process starts afterwards would take it for its own.
  if (NODE_ENV === undefined) delete process.env.NODE_ENV
  else process.env.NODE_ENV = NODE_ENV
  writeFileSync(stamp, fingerprint)
}

/** Changes with everything that a build is made of. */
export function fingerprintSources(folder: string, settings: object) {
  const hash = createHash('sha256').update(JSON.stringify(settings))
  const files = globSync(['{assets,bridge,common,main,renderer,scripts}/**/*.*', '*.{json,ts}'], {
    cwd: folder,
  })
  const isSource = (file: string) => !file.includes('.test.') && statSync(join(folder, file)).isFile()
  for (const file of files.filter(isSource).sort()) {
    hash.update(`\0${file}\0`).update(readFileSync(join(folder, file)))
  }
  return hash.digest('hex')
}

function readStamp() {
  try {
    return readFileSync(stamp, 'utf8')
  } catch {
    return undefined
  }
}

if (import.meta.main) await buildApp()
