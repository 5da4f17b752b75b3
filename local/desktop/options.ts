import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'

/**
 * How the stand-in itself was started: `node local/desktop/main.ts [options] [app's arguments]`.
 * Arguments of the app that begin with a dash follow `--`.
 */
const { values, positionals } = parseArgs({
  args: process.argv.slice(2),
  allowPositionals: true,
  strict: true,
  options: {
    /** The built main process. */
    main: { type: 'string' },
    headless: { type: 'boolean', default: !process.env.DISPLAY && process.platform === 'linux' },
    /** Keeps everything the app stores in this folder instead of the user's own. */
    home: { type: 'string' },
    /** Lets the app believe that it was installed. */
    packaged: { type: 'boolean', default: false },
    /** Lets the app believe that it runs on a Mac. */
    mac: { type: 'boolean', default: false },
    /** Or on Windows. */
    windows: { type: 'boolean', default: false },
    /** Nothing may be recorded yet, and whoever is asked for it refuses once. */
    refusing: { type: 'boolean', default: false },
    /** A test drives this process: see `drive.ts`. */
    driven: { type: 'boolean', default: false },
  },
})

if (values.refusing) {
  // Inherited by the programs that the app starts.
  process.env.TANDELO_PLAYED_PERMISSIONS = join(values.home ?? tmpdir(), `permissions-${process.pid}.json`)
}

export const options = { ...values, appArguments: positionals }
