import type { Run } from '#common/records/run.ts'

export function activeRun({ status }: Pick<Run, 'status'>) {
  return status === 'queued' || status === 'running' || status === 'waiting'
}

export function workerActivityRun({ session_kind, kind }: Pick<Run, 'session_kind' | 'kind'>) {
  return (session_kind || kind) === 'worker'
}

/** The run in which the bot itself is at work. */
export function mainActivityRun(runs: readonly Run[]) {
  return runs.find((run) => activeRun(run) && !workerActivityRun(run))
}
