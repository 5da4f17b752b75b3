/*
 * Reads the event stream of one run and hands a short text to `show` for its `values` events.
 * `join` ends what went before, clears the text and starts `follow`, which plans its own next
 * attempt through the clock when the stream fails. They share `stop`, which holds whatever ends
 * the current work: the abort of an open stream, or the cancelling of a planned retry.
 */
import { withoutSlash } from '#common/request-path.ts'
import { joinRetryDelay, mostJoinRetries } from '#common/run-stream/join-retries.ts'
import { publicRunStream } from '#common/run-stream/public-run-stream.ts'
import { toolDescription } from '#common/run-stream/tool-activity.ts'
import type { Clock } from '../../clock.ts'
import type { Fetch } from './meeting-requests.ts'

type Runtime = { owner: string; bot: string; base: string }

type Options = {
  credentials: (refresh: boolean) => Promise<string>
  clock: Clock
  fetch: Fetch
  /** What the bot does right now; empty when it doesn't tell. */
  show: (activity: string) => void
}

/** Follows what a bot does while it answers, one run at a time. */
export function createRunActivity({ credentials, clock, fetch, show }: Options) {
  let followed: string | undefined
  let stop = () => {}

  async function follow(run: string, { owner, bot, base }: Runtime, attempt: number) {
    const stopping = new AbortController()
    const { signal } = stopping
    stop = () => stopping.abort()
    const transport = {
      base: withoutSlash(base),
      async fetch(url: string, init?: RequestInit) {
        const headers = new Headers(init?.headers)
        // Asked for at each request, not once per run, so a later try uses what `credentials`
        // gives by then.
        headers.set('Authorization', `Bearer ${await credentials(false)}`)
        return fetch(url, { ...init, headers })
      },
    }
    try {
      for await (const { event, data } of publicRunStream({ owner, bot, run }, signal, () => transport)) {
        if (signal.aborted) return
        if (event === 'values') show(toolDescription(data.messages) ?? '')
      }
    } catch {
      // After an abort the text may already belong to the next run, so this one neither plans a
      // retry nor clears it.
      if (signal.aborted) return
      // After the last try the bot works on without telling what it does.
      if (attempt < mostJoinRetries)
        stop = clock.after(joinRetryDelay(attempt), () => void follow(run, { owner, bot, base }, attempt + 1))
    }
    if (!signal.aborted) show('')
  }

  return {
    join(run: string | undefined, runtime: Runtime | undefined) {
      if (run === followed) return
      stop()
      followed = run
      show('')
      if (run && runtime?.base) void follow(run, runtime, 0)
    },
    stop: () => stop(),
  }
}
