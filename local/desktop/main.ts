/**
 * Runs the built desktop app without Electron's program: `node local/desktop/main.ts [--headless]`.
 * `options.ts` lists the other options.
 */
import { dirname, resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import './register.ts'
import { app } from './app.ts'
import { serveDriver } from './controls.ts'
import { options } from './options.ts'

const main = options.main
  ? resolve(options.main)
  : fileURLToPath(new URL('../../out/main/index.js', import.meta.url))

if (options.packaged)
  Object.defineProperty(process, 'resourcesPath', {
    value: process.env.RESOURCES ?? dirname(app.getAppPath()),
  })
const platform = options.mac ? 'darwin' : options.windows ? 'win32' : process.platform
Object.defineProperty(process, 'platform', { value: platform })
process.argv = [process.execPath, ...(app.isPackaged ? [] : [app.getAppPath()]), ...options.appArguments]

// The process lives until the app quits, even while nothing happens.
setInterval(() => {}, 2 ** 30)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.once(signal, () => {
    app.quit()
    // An app that has its reasons to stay gets some time for them, and none after a second signal.
    setTimeout(() => app.exit(1), 10_000)
    process.once(signal, () => app.exit(1))
  })
}

if (options.driven) serveDriver()
await import(pathToFileURL(main).href)
app.start()
