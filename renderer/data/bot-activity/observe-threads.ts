/*
 * Reads the runtime's busy threads into the `BotActivity` store: once at the start, then when an
 * event tells of a change or a read has failed. Events go through `discover`, which sets the one
 * shared timer for `read`. Accepted chats skip that path, as `accept` writes them straight into
 * the store. `isReading` and `isDirty` keep reads from overlapping, and the abort signal keeps a
 * late answer out of the store once it is stopped.
 */
import { backoff } from '#common/backoff.ts'
import type { AcceptedChat, ActivityThread } from '#common/records/run.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { listedRun, type TransportOf, watchAcceptedChat } from '../runs.ts'
import { timeLimits } from '../time-limits.ts'
import type { BotActivity } from './bot-activity.ts'
import { activeRun, workerActivityRun } from './runs-at-work.ts'

export type WatchEvents = (listener: (event: ThreadEvent | null) => void) => () => void

type Options = { activity: BotActivity; owner: string; transport: TransportOf; watch: WatchEvents }

const settlingTime = 100
const changingEvents: ThreadEvent['event_type'][] = ['bots', 'runs', 'messages', 'account']

/** Keeps the store in step with the runtime's list of busy threads, until it is stopped. */
export function observeThreads({ activity, owner, transport, watch }: Options) {
  const stopping = new AbortController()
  const { signal } = stopping
  let isReading = false
  let isDirty = false
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function schedule(delay: number) {
    clearTimeout(timer)
    timer = setTimeout(read, delay)
  }

  async function read() {
    isReading = true
    // Cleared before the request: a change during it sets this again, since the answer may be
    // older than the change.
    isDirty = false
    try {
      // Taken before the request, so that `reconcile` can tell what was set while the list was on
      // its way.
      const started = activity.getVersion()
      const threads = await readBusyThreads()
      if (signal.aborted) return
      activity.reconcile(threads, started)
      failures = 0
    } catch {
      if (signal.aborted) return
      // The first failure passes 0. If a change came during the read, the shorter wait below
      // replaces this one.
      schedule(backoff(failures++))
    }
    isReading = false
    if (isDirty) schedule(settlingTime)
  }

  async function readBusyThreads(): Promise<ActivityThread[]> {
    const runtime = await transport(owner)
    if (!runtime) throw new Error('Activity transport unavailable')
    const answer = await runtime.fetch(`${runtime.base}/v2/activity/threads`, {
      signal: AbortSignal.any([signal, AbortSignal.timeout(timeLimits.read)]),
    })
    if (!answer.ok) throw new Error('Activity lookup failed')
    return answer.json()
  }

  /** Reads the list again once things have settled. */
  function discover() {
    if (signal.aborted) return
    isDirty = true
    if (!isReading) schedule(settlingTime)
  }

  function accept(acceptedOwner: string, bot: string, answer: AcceptedChat) {
    if (acceptedOwner !== owner || signal.aborted) return
    const { thread_id, native_run_id, run_id } = answer
    const run = listedRun(answer)
    // A run without a status counts as at work, and so does an answer for which `listedRun` finds
    // nothing.
    const isAtWork = !run || ((run.status === undefined || activeRun(run)) && !workerActivityRun(run))
    if (!isAtWork) return
    const known = activity.getSnapshot().find((thread) => thread.thread_id === thread_id)
    // A known entry is set again as it stands, because a new one would lose its other executions,
    // such as workers.
    const isKnown = known?.status === 'busy' && known.executions?.some((each) => each.run_id === run_id)
    activity.set(
      isKnown
        ? known
        : {
            thread_id,
            bot_id: bot,
            status: 'busy',
            executions: [{ native_run_id, run_id, role: 'main' }],
          },
    )
  }

  activity.clear()
  const unwatchEvents = watch((event) => {
    if (!event || changingEvents.includes(event.event_type)) discover()
  })
  const unwatchAcceptances = watchAcceptedChat(accept)
  // Comes after both watches, so that a change during the first read is heard.
  void read()

  function stop() {
    // Comes first: a read still under way checks the signal and would otherwise fill the store
    // again after it is cleared.
    stopping.abort()
    clearTimeout(timer)
    unwatchEvents()
    unwatchAcceptances()
    activity.clear()
  }

  return { owner, discover, stop }
}
