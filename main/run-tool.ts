import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

type ToolLimits = {
  /** In milliseconds; the program is killed then. */
  patience: number
  /** In bytes; a program that says more is killed. */
  longestOutput?: number
  /** Words among its errors that mean a failure, whatever its exit code says. */
  failsWith?: RegExp
  /** Kills the program. */
  signal?: AbortSignal
}

/** Resolves to what the program printed. Rejects when it can't start, fails, or passes a limit. */
export type RunTool = (file: string, args: readonly string[], limits: ToolLimits) => Promise<string>

const execute = promisify(execFile)

export const runTool: RunTool = async (
  file,
  args,
  { patience, longestOutput = 1024 * 1024, failsWith, signal },
) => {
  const { stdout, stderr } = await execute(file, args, {
    timeout: patience,
    maxBuffer: longestOutput,
    killSignal: 'SIGKILL',
    windowsHide: true,
    signal,
  })
  if (failsWith?.test(stderr)) throw Object.assign(new Error(stderr.trim()), { stderr })
  return stdout
}

/** Runs tools for as long as somebody wants what they do. */
export const runToolUntil =
  (signal: AbortSignal): RunTool =>
  (file, args, limits) =>
    runTool(file, args, { ...limits, signal })
