import { spawn, spawnSync } from 'node:child_process'
import { createRequire } from 'node:module'
import { constants } from 'node:os'
import { fileURLToPath } from 'node:url'
import { buildApp } from './build.ts'
import { findProgram } from './find-program.ts'
import { findRunningServices, findServices } from './find-services.ts'
import { settingsForPlayedCalls } from './played-calls.ts'

const file = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url))

await buildApp()
const [program, ...programArgs] = chooseProgram()
const playedCalls = await settingsForPlayedCalls()
const { apiUrl, webAppUrl } = (await findRunningServices()) ?? (await findServices())
const app = spawn(program, [...programArgs, ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...playedCalls, ...process.env, TANDELO_API_URL: apiUrl, TANDELO_WEB_APP_URL: webAppUrl },
  // A terminal would tell it of Ctrl+C as well, and it takes a second signal as impatience.
  detached: process.platform !== 'win32',
})
app.once('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal ?? 'SIGTERM']))
let isEnding = false
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    if (isEnding) return
    isEnding = true
    app.kill('SIGTERM')
    setTimeout(() => app.kill('SIGKILL'), 12_000)
  })
}

function chooseProgram(): [string, ...string[]] {
  const { platform, env } = process
  const hasDisplay = platform !== 'linux' || !!(env.DISPLAY || env.WAYLAND_DISPLAY)
  const pretended = process.argv.some((argument) => argument === '--mac' || argument === '--windows')
  if (hasDisplay && !pretended && fetchElectron()) {
    console.log('Tandelo opens in Electron.')
    const asRoot = platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []
    return [createRequire(import.meta.url)('electron'), ...asRoot, file('.')]
  }
  if (!findProgram('chromium')) {
    console.error(
      "Electron's program could not be fetched, and there is no Chromium or Chrome to stand in for it. Connect to the internet, or install one of them or name it in TANDELO_CHROMIUM.",
    )
    process.exit(1)
  }
  if (!hasDisplay)
    console.log('Tandelo runs in Chromium without a window, because this computer has no display.')
  else if (pretended) console.log('Tandelo opens in Chromium.')
  else console.log("Tandelo opens in Chromium, because Electron's program could not be fetched.")
  // Only on a Mac and on Windows are there recordings.
  return [
    process.execPath,
    file('local/desktop/main.ts'),
    ...(platform === 'linux' && !pretended ? ['--mac'] : []),
  ]
}

/** Electron's package brings its program only when it is first wanted. Does nothing when it is there. */
function fetchElectron() {
  console.log('Looking for Electron; the first start fetches about 120 MB …')
  const { status } = spawnSync(process.execPath, [file('node_modules/electron/install.js')], {
    stdio: 'ignore',
    timeout: 5 * 60_000,
  })
  return status === 0
}
