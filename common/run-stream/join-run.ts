import { readEventStream } from '../event-stream.ts'
import { requestPath } from '../request-path.ts'
import type { RunStreamEvent } from './run-stream-event.ts'

/** The agent runtime as one user reaches it. */
export type RunTransport = {
  base: string
  /** Adds the user's authorization. */
  fetch: (url: string, init?: RequestInit) => Promise<Response>
}

type Options = {
  /** The runtime's own ids. */
  thread: string
  run: string
  /** What the error says when the runtime reports a failure. */
  failure: string
  signal: AbortSignal
}

/** Gives everything that a run has told since it began, and then what it tells until it ends. */
export async function* joinRun(
  { base, fetch }: RunTransport,
  { thread, run, failure, signal }: Options,
): AsyncGenerator<RunStreamEvent, void> {
  const path = requestPath('threads', thread, 'runs', run, 'stream')
  const url = `${base}${path}?stream_mode=custom&cancel_on_disconnect=0`
  for await (const { event, data } of readEventStream(fetch, url, { signal, lastEventId: '0-0' })) {
    if (signal.aborted) return
    if (event === 'error') throw new Error(failure)
    if (event === 'custom' && typeof data === 'object' && data !== null) yield data as RunStreamEvent
  }
}
