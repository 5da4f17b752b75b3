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
    /** A test drives this process: see `drive.ts`. */
    driven: { type: 'boolean', default: false },
  },
})

export const options = { ...values, appArguments: positionals }
