import { backoff } from '#common/backoff.ts'
import { readEventStream } from '#common/event-stream.ts'
import type { ActivityThread } from '#common/records/run.ts'
import { requestPath } from '#common/request-path.ts'
import type { TransportOf } from '../runs.ts'

type Options = {
  owner: string
  thread: string
  bot: string
  transport: TransportOf
  changed: (thread: ActivityThread) => void
}

/** Tells each new state of a thread, joining its stream again whenever that ends. Returns the function that stops. */
export function followThread({ owner, thread, bot, transport, changed }: Options) {
  const stopping = new AbortController()
  const { signal } = stopping
  let timer: ReturnType<typeof setTimeout> | undefined

  async function join(joins = 0) {
    try {
      await readStates()
    } catch {
      // The next join shows whether it was the network, the service or the thread's end.
    }
    if (!signal.aborted) timer = setTimeout(() => join(joins + 1), backoff(joins))
  }

  async function readStates() {
    const runtime = await transport(owner)
    if (!runtime) throw new Error('Activity transport unavailable')
    const path = requestPath('v2', 'activity', 'threads', thread, 'stream')
    for await (const { event, data } of readEventStream(runtime.fetch, runtime.base + path, { signal })) {
      if (signal.aborted) return
      if (event === 'values' && isStateOf(data)) changed(data)
    }
  }

  function isStateOf(data: unknown): data is ActivityThread {
    const state = data as Partial<ActivityThread> | null
    return (
      state?.thread_id === thread &&
      state.bot_id === bot &&
      ['busy', 'idle', 'interrupted', 'error'].includes(state.status ?? '')
    )
  }

  void join()
  return () => {
    stopping.abort()
    clearTimeout(timer)
  }
}
