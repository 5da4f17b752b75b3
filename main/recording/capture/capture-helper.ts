import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import type { App } from 'electron'
import type { RunTool } from '../../run-tool.ts'
import { t } from '../../texts.ts'

type HelperCommand = 'status' | 'devices' | 'audio' | 'meeting-windows'

/** In milliseconds. The longer ones wait for the user to answer the system. */
const patience: Record<HelperCommand, number> = {
  status: 5_000,
  'meeting-windows': 5_000,
  devices: 120_000,
  audio: 120_000,
}

/** The program that hears and sees the Mac for the app. It comes with the app, and is made elsewhere. */
export const captureHelperFile = (app: Pick<App, 'isPackaged' | 'getAppPath'>) =>
  app.isPackaged
    ? join(process.resourcesPath, 'meeting-capture')
    : join(app.getAppPath(), 'native/bin/meeting-capture')

export function createCaptureHelper({ file, runTool }: { file: string; runTool: RunTool }) {
  return {
    /** Asks one thing. Resolves to what all lines of the answer say together; rejects with the helper's own words. */
    async run(command: HelperCommand): Promise<Record<string, unknown>> {
      let output: string
      let failure: unknown
      try {
        output = await runTool(file, [command], { patience: patience[command] })
      } catch (error) {
        const { stdout, signal } = error as { stdout?: string; signal?: string }
        if (signal === 'SIGKILL') throw new Error(t('Permission request timed out. Try again.'))
        output = stdout ?? ''
        failure = error
      }
      const answers = readAnswers(output)
      const refusal = answers?.find(({ error }) => error)
      if (refusal) throw new Error(String(refusal.error))
      if (failure || !answers) throw new Error(t('Capture helper failed'), { cause: failure })
      return Object.assign({}, ...answers)
    },
    /** Starts it for as long as it is needed. It is told what to do line by line, and answers so. */
    start: (args: readonly string[], env: Record<string, string> = {}): ChildProcess =>
      spawn(file, args, { env: { ...process.env, ...env }, stdio: ['pipe', 'pipe', 'ignore'] }),
  }
}

export type CaptureHelper = ReturnType<typeof createCaptureHelper>

function readAnswers(output: string): Record<string, unknown>[] | undefined {
  try {
    const answers = output
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line))
    return answers.every((answer) => typeof answer === 'object' && answer !== null) ? answers : undefined
  } catch {
    return undefined
  }
}
