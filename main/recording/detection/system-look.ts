import { createRequire } from 'node:module'
import { join, win32 } from 'node:path'
import type { App } from 'electron'
import type { RunTool } from '../../run-tool.ts'
import type { LookForCalls } from './look-for-calls.ts'
import { createMacLook } from './mac-look.ts'
import { createWindowsLook, type OpenWindow } from './windows-signals.ts'

type Surroundings = {
  app: Pick<App, 'isPackaged' | 'getAppPath'>
  platform: NodeJS.Platform
  env: NodeJS.ProcessEnv
  runTool: RunTool
  /** Asks a Mac's capture helper. */
  runCaptureHelper: (command: 'meeting-windows') => Promise<unknown>
}

/** The look that suits this system. While developing, other programs may answer in its place: see `TANDELO_SYSTEM_TOOLS`. */
export function createSystemLook({
  app,
  platform,
  env,
  runTool,
  runCaptureHelper,
}: Surroundings): LookForCalls {
  const replacements = app.isPackaged ? undefined : env.TANDELO_SYSTEM_TOOLS
  const program = (name: string, real: string) => (replacements ? join(replacements, name) : real)
  if (platform !== 'win32') {
    return createMacLook({ runCaptureHelper, runTool, pmset: program('pmset', '/usr/bin/pmset') })
  }

  // By name alone, Windows would first look for a program in the current folder.
  const system = (name: string) =>
    program(name, env.SystemRoot ? win32.join(env.SystemRoot, 'System32', name) : name)
  const helper = 'meeting-signals.exe'
  return createWindowsLook({
    runTool,
    listWindows: replacements
      ? async () => JSON.parse(await runTool(join(replacements, 'list-windows'), [], { patience: 5_000 }))
      : () => listWindows(app),
    programs: {
      meetingSignals: program(
        helper,
        app.isPackaged ? join(process.resourcesPath, helper) : join(app.getAppPath(), 'native/bin', helper),
      ),
      powercfg: system('powercfg.exe'),
      reg: system('reg.exe'),
    },
  })
}

/** The package's own entry can't be bundled; its native part is all that is needed. */
async function listWindows({ isPackaged }: Surroundings['app']): Promise<OpenWindow[]> {
  const load = createRequire(import.meta.url)
  const { openWindowsAsync }: typeof import('@miniben90/x-win') = load(
    isPackaged
      ? join(process.resourcesPath, 'list-windows.node')
      : `@miniben90/x-win-win32-${process.arch}-msvc`,
  )
  const windows = await openWindowsAsync()
  return windows.map(({ id, title, info: { processId, path, execName, name } }) => ({
    id,
    title,
    processId,
    executable: path || execName,
    appName: name,
  }))
}
