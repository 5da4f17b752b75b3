import { cp, mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { extractAll } from '@electron/asar'
import electron from 'electron/package.json' with { type: 'json' }
import { build, Platform } from 'electron-builder'
import { launchDesktop } from '#local/desktop/drive.ts'
import { findProgram } from '../find-program.ts'
import { packageConfiguration } from './configuration.ts'
import { makeDistribution, type System } from './make-distribution.ts'

declare const desktop: { config(): Promise<{ version: string }> }

const systems = {
  linux: { target: Platform.LINUX, resources: 'linux-unpacked/resources' },
  win: { target: Platform.WINDOWS, resources: 'win-unpacked/resources' },
  mac: { target: Platform.MAC, resources: 'mac/Tandelo.app/Contents/Resources' },
}

/**
 * Packs the app for a system with a made-up Electron, and starts what the archive holds: a file that is missing from
 * the package fails here, not on a user's computer. Tells the archive's size.
 */
export async function checkPackage(system: System) {
  const folder = await mkdtemp(join(tmpdir(), 'package-'))
  try {
    const { target, resources } = systems[system]
    const output = join(folder, 'dist')
    const configuration = packageConfiguration({ TANDELO_FFMPEG: findProgram('ffmpeg') })
    await build({
      targets: target.createTarget('dir'),
      config: {
        ...configuration,
        directories: { ...configuration.directories, output },
        electronDist: makeDistribution(join(folder, 'electron'), system, electron.version),
        electronVersion: electron.version,
      },
    })

    // A folder in the archive's place and of its name: every path is what it will be in Electron.
    const packed = join(output, resources)
    const archive = join(packed, 'app.asar')
    const installed = join(folder, 'installed')
    await cp(packed, installed, { recursive: true, filter: (file) => file !== archive })
    const program = join(installed, 'app.asar')
    extractAll(archive, program)
    await stat(join(`${program}.unpacked`, 'native/bin', system === 'win' ? 'ffmpeg.exe' : 'ffmpeg'))

    await using app = await launchDesktop({
      main: join(program, 'out/main/index.js'),
      packaged: true,
      mac: system === 'mac',
      windows: system === 'win',
    })
    const page = await app.window()
    const { version } = await page.evaluate(() => desktop.config())
    if (!version) throw new Error('The packed app has no version.')
    if ((await app.trays()).length !== 1) throw new Error('The packed app has no tray icon.')
    return (await stat(archive)).size
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
