import type { AcceptedChat } from '../records/run.ts'
import { requestPath } from '../request-path.ts'
import { joinRun, type RunTransport } from './join-run.ts'
import { isStep, type RunStreamEvent } from './run-stream-event.ts'
import type { ToolActivity } from './tool-activity.ts'

type FollowedRun = { owner: string; bot: string; run: string }
type TransportOf = (owner: string) => RunTransport | null | Promise<RunTransport | null>
type AcceptedRun = (owner: string, run: string) => AcceptedChat | undefined

/** The whole list of the run's tool calls, whenever it has grown, and every other event as it came. */
export type PublicRunEvent =
  | { event: 'values'; data: { messages: ToolActivity[]; run_id: string } }
  | { event: 'custom'; data: RunStreamEvent }

type RunRecord = { bot_id?: string; agent_thread_id?: string; agent_run_id?: string; status?: string }

const longestLookUp = 30_000
const endedStatuses = ['completed', 'failed', 'canceled', 'cancelled']

/**
 * Follows a bot's run from its first event to its last. Fails when the run can't be followed now; whether to try
 * again is for the caller to say. `acceptedRun` spares the look-up of runs that this program started itself.
 */
export async function* publicRunStream(
  { owner, bot, run }: FollowedRun,
  signal: AbortSignal,
  transport: TransportOf,
  acceptedRun?: AcceptedRun,
): AsyncGenerator<PublicRunEvent, void> {
  const runtime = await transport(owner)
  if (signal.aborted) return
  if (!runtime) throw new Error('Run transport is not ready')

  const known = acceptedRun?.(owner, run)
  // A run that was listed while it waited for its turn had no ids of the runtime's yet.
  const record: RunRecord =
    known?.thread_id && known.native_run_id
      ? { bot_id: known.bot_id, agent_thread_id: known.thread_id, agent_run_id: known.native_run_id }
      : await lookUp(runtime, run, signal)
  if (signal.aborted) return
  if (record.bot_id !== bot) throw new Error('Run belongs to another bot')
  const { agent_thread_id: thread, agent_run_id: nativeRun, status = '' } = record
  if (!thread || !nativeRun) {
    if (endedStatuses.includes(status)) return
    throw new Error('Run stream is not ready')
  }

  yield { event: 'values', data: { messages: [], run_id: run } }
  const base = nativeRun === run ? `${runtime.base}/v2` : runtime.base
  const options = { thread, run: nativeRun, failure: 'Run stream failed', signal }
  const messages: ToolActivity[] = []
  const seen = new Set<string>()
  for await (const data of joinRun({ ...runtime, base }, options)) {
    if (data.bot_id !== bot || data.run_id !== run) continue
    if (data.type !== 'tool_call') {
      yield { event: 'custom', data }
      continue
    }
    const call = `${run}:${data.call_id}`
    const id = `${call}:${data.phase}`
    if (!isStep(data) || seen.has(id)) continue
    seen.add(id)
    const { phase, description } = data
    if (phase === 'finish') messages.push({ id, type: 'tool', tool_call_id: call, content: '' })
    else if (typeof description === 'string') {
      const tool_calls = [{ id: call, name: 'activity' as const, args: { description } }]
      messages.push({ id, type: 'ai', content: '', tool_calls })
    } else continue
    yield { event: 'values', data: { messages: [...messages], run_id: run } }
  }
}

async function lookUp({ base, fetch }: RunTransport, run: string, signal: AbortSignal): Promise<RunRecord> {
  const answer = await fetch(base + requestPath('runs', run), {
    signal: AbortSignal.any([signal, AbortSignal.timeout(longestLookUp)]),
  })
  if (!answer.ok) throw new Error('Run lookup failed')
  return answer.json()
}
