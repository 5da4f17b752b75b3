import { AnswerError } from '#common/answer-error.ts'
import type { AcceptedChat, Run } from '#common/records/run.ts'
import { requestPath } from '#common/request-path.ts'
import type { Transport } from './client/create-client.ts'
import { compareText } from './compare-text.ts'
import { timeLimits } from './time-limits.ts'

/** Gives nothing while the service is not configured. */
export type TransportOf = (owner: string) => Transport | null | Promise<Transport | null>

/** Awaited just before a message leaves; if it fails, nothing is sent. */
export type BeforeSubmit = () => Promise<void>
/** Sends a message in the outbox's place, through the transport given: it refuses any other user than the owner. */
export type ChatSubmission = (
  body: object,
  beforeSubmit: BeforeSubmit | undefined,
  transport: TransportOf,
) => Promise<AcceptedChat>
type AcceptanceListener = (owner: string, bot: string, answer: AcceptedChat) => void

const rememberedRuns = 128
const acceptedRuns = new Map<string, AcceptedChat>()
const acceptanceListeners = new Set<AcceptanceListener>()
const streams = new Map<string, ChatSubmission>()
const listedRuns = new WeakMap<AcceptedChat, Run>()

const keyOf = (owner: string, id: string) => `${owner}/${id}`

/** Sends a message to its bot: through the open conversation's run stream when there is one, else directly. */
export function submitChat(
  owner: string,
  bot: string,
  body: object,
  transport: TransportOf,
  beforeSubmit?: BeforeSubmit,
) {
  const submit = streams.get(keyOf(owner, bot))
  return submit
    ? submit(body, beforeSubmit, transport)
    : submitChatRequest(owner, bot, body, transport, beforeSubmit)
}

/** Lets a mounted run stream send the messages to its bot, so that it follows each new run from its first event. */
export function registerChatSubmission(owner: string, bot: string, submit: ChatSubmission) {
  const key = keyOf(owner, bot)
  streams.set(key, submit)
  return () => {
    if (streams.get(key) === submit) streams.delete(key)
  }
}

export async function submitChatRequest(
  owner: string,
  bot: string,
  body: object,
  transport: TransportOf,
  beforeSubmit?: BeforeSubmit,
) {
  const { base, fetch, ready } = await runtimeFor(owner, transport)
  // A message that waits for a fresh token hasn't left yet.
  const send = (await ready?.()) ?? fetch
  await beforeSubmit?.()
  const response = await send(base + requestPath('v2', 'bots', bot, 'messages'), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeLimits.message),
  })
  const answer = await response.json()
  if (!response.ok) throw new SubmissionError(answer?.detail, response.status)
  if (typeof answer?.run_id === 'string' && answer.accepted !== false) return rememberChat(owner, bot, answer)
  // Without a status the message stays in the outbox, which asks the runtime about it unless that has just said no.
  const unconfirmed = new Error('Submission was not confirmed')
  throw Object.assign(unconfirmed, { definitelyRejected: answer?.accepted === false })
}

/** A refused message. `definitelyRejected` says that the runtime can't have taken it. */
class SubmissionError extends AnswerError {
  readonly definitelyRejected: boolean

  constructor(detail: unknown, status: number) {
    super(typeof detail === 'string' ? detail : 'Message submission failed', status)
    const uncertain =
      typeof detail === 'object' && detail !== null && 'uncertain' in detail && detail.uncertain === true
    this.definitelyRejected = status < 500 && status !== 408 && !uncertain
  }
}

/** Asks whether the runtime has taken a message whose answer never came; null when it hasn't. */
export async function reconcileChat(owner: string, bot: string, requestId: string, transport: TransportOf) {
  const { base, fetch } = await runtimeFor(owner, transport)
  const response = await fetch(base + requestPath('v2', 'bots', bot, 'submissions', requestId), {
    signal: AbortSignal.timeout(timeLimits.message),
  })
  if (!response.ok) throw new AnswerError('Unable to check message submission', response.status)
  const answer: AcceptedChat | null = await response.json()
  return answer?.accepted === true ? rememberChat(owner, bot, answer) : null
}

/** The agent runtime as `owner` reaches it. */
export async function runtimeFor(owner: string, transport: TransportOf) {
  const runtime = await transport(owner)
  if (!runtime) throw new Error('Agent runtime is not configured')
  return runtime
}

export function rememberChat(owner: string, bot: string, answer: AcceptedChat) {
  acceptedRuns.set(keyOf(owner, answer.run_id), { ...answer, bot_id: bot })
  const [oldest] = acceptedRuns.keys()
  if (acceptedRuns.size > rememberedRuns && oldest !== undefined) acceptedRuns.delete(oldest)
  for (const listener of acceptanceListeners) queueMicrotask(() => listener(owner, bot, answer))
  return answer
}

/** Tells of every run that an answer names. Those of a run list may have ended long ago: see `listedRun`. */
export function watchAcceptedChat(listener: AcceptanceListener) {
  acceptanceListeners.add(listener)
  return () => void acceptanceListeners.delete(listener)
}

/** The row behind an acceptance that was read from a bot's run list; nothing for a message just accepted. */
export function listedRun(answer: AcceptedChat) {
  return listedRuns.get(answer)
}

export function acceptedChat(owner: string, run: string) {
  return acceptedRuns.get(keyOf(owner, run))
}

/** The bot's runs, newest first. */
export async function nativeRunList(
  owner: string,
  bot: string,
  transport: TransportOf,
  signal?: AbortSignal,
): Promise<Run[]> {
  const runtime = await transport(owner)
  if (!runtime) throw new Error('Run transport is not ready')
  const { base, fetch } = runtime
  const limit = AbortSignal.timeout(timeLimits.read)
  const response = await fetch(base + requestPath('v2', 'bots', bot, 'runs'), {
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
  })
  if (!response.ok) throw new Error('Native run lookup failed')
  const runs = new Map<string, Run>()
  for (const run of (await response.json()) as Run[]) {
    runs.set(run.id, run)
    const answer = {
      accepted: true,
      run_id: run.id,
      thread_id: run.agent_thread_id,
      native_run_id: run.agent_run_id,
    }
    listedRuns.set(answer, run)
    rememberChat(owner, bot, answer)
  }
  return [...runs.values()].sort((a, b) => compareText(b.created_at, a.created_at))
}
