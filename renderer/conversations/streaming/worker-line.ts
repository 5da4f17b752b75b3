/*
 * Joins the activity stream of each present worker and boils their steps down to one label. All
 * connections feed the same activity record, and its label is copied to the snapshot, with a
 * notice to the listeners, only when it differs from the last one told. `follow` takes the full
 * list of workers each time and works out whom to join or leave; `stop` leaves them all, and a
 * later `follow` joins them anew.
 */
import type { Execution } from '#common/records/run.ts'
import { joinRetryDelay, mostJoinRetries } from '#common/run-stream/join-retries.ts'
import { joinRun } from '#common/run-stream/join-run.ts'
import { isStep, type RunStreamEvent } from '#common/run-stream/run-stream-event.ts'
import { WorkerActivity } from '#renderer/data/bot-activity.ts'
import type { TransportOf } from '#renderer/data/runs.ts'

/** A worker's past steps come all at once when it is joined late; only what is left of them is shown. */
const replayTime = 100

type FollowOptions = { workers: readonly Execution[]; mainBusy: boolean; transport: TransportOf }

/** One line that tells what a bot's workers are doing. */
export function createWorkerLine(owner: string, bot: string) {
  const activity = new WorkerActivity()
  const connections = new Map<string, () => void>()
  const listeners = new Set<() => void>()
  // Read when a step arrives, so a change of `mainBusy` reaches open connections without joining
  // again.
  let current: FollowOptions | undefined
  // What listeners were last told; during a replay the activity's own label may already be further
  // on.
  let label: string | null = null

  function publish() {
    if (label === activity.label) return
    label = activity.label
    for (const listener of listeners) listener()
  }

  /** Takes the bot's present workers: joins the new ones and leaves those that are gone. */
  function follow(options: FollowOptions) {
    // Open connections hold the old transport, so all are left and joined again below. A caller
    // that passes a new function each time would reconnect on each call.
    if (options.transport !== current?.transport) stop()
    current = options
    const { workers, mainBusy, transport } = options
    const present = new Set(workers.map(({ native_run_id }) => native_run_id))
    for (const [id, leave] of connections) {
      if (present.has(id)) continue
      leave()
      connections.delete(id)
    }
    for (const worker of workers) {
      const id = worker.native_run_id
      // A connection whose stream has ended keeps its entry, so its worker isn't joined again
      // while it is still listed.
      if (!connections.has(id)) connections.set(id, connect(worker, transport))
    }
    activity.reconcile(
      mainBusy,
      workers.map(({ run_id }) => run_id),
    )
    publish()
  }

  function stop() {
    for (const leave of connections.values()) leave()
    connections.clear()
  }

  function connect({ thread_id = '', native_run_id, run_id }: Execution, transport: TransportOf) {
    const stopping = new AbortController()
    const { signal } = stopping
    let retrying: ReturnType<typeof setTimeout> | undefined
    let replaying: ReturnType<typeof setTimeout> | undefined

    // A stream that ends normally and one that has used up its retries both finish the run here.
    // Between retries the label stays, and a join that succeeded doesn't reset the count.
    async function join(retries = 0) {
      try {
        await read()
      } catch {
        if (signal.aborted) return
        if (retries < mostJoinRetries) {
          retrying = setTimeout(join, joinRetryDelay(retries), retries + 1)
          return
        }
      }
      if (signal.aborted) return
      activity.finishRun(run_id)
      publish()
    }

    async function read() {
      const runtime = await transport(owner)
      if (!runtime) throw new Error('Activity transport unavailable')
      // Taken anew for each join, since a later join may replay the steps too.
      const joinedAt = Date.now()
      const base = `${runtime.base}/v2/activity`
      const failure = 'Worker activity stream failed'
      const run = { thread: thread_id, run: native_run_id, failure, signal }
      for await (const event of joinRun({ ...runtime, base }, run)) {
        if (signal.aborted) return
        take(event, joinedAt)
      }
    }

    function take(event: RunStreamEvent, joinedAt: number) {
      if (event.type !== 'worker_activity' || event.bot_id !== bot || event.run_id !== run_id) return
      if (!isStep(event)) return
      activity.accept(event, current?.mainBusy ?? false)
      clearTimeout(replaying)
      // Each past step restarts the wait: with three in quick succession, only the third is shown,
      // 100 ms after it came. A live step cancels the wait and shows at once.
      if (Date.parse(event.generated_at) < joinedAt) replaying = setTimeout(publish, replayTime)
      else publish()
    }

    void join()
    return () => {
      stopping.abort()
      clearTimeout(retrying)
      clearTimeout(replaying)
    }
  }

  return {
    follow,
    stop,
    getSnapshot: () => label,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
