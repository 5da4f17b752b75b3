/*
 * Drives `observeThreads` with a stubbed fetch, a hand-fed event source and fake timers, and
 * checks when it reads the list of busy threads and what the store shows afterwards. `observe`
 * starts the observer, which reads at once, and hands back the store, the fetch spy and a
 * `publish` that stands for the event stream. The last two tests go round that stream: their
 * accepted chats and run lists reach the observer through `../runs.ts`.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { ActivityThread, Run } from '#common/records/run.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { nativeRunList, rememberChat } from '../runs.ts'
import { BotActivity } from './bot-activity.ts'
import { observeThreads } from './observe-threads.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * JSON drops a key that is undefined and `toEqual` treats it as missing, so without a `run_id` the
 * result serves both as the service's answer and as what the store should hold.
 */
const busy = (thread_id: string, run_id?: string): ActivityThread => ({
  thread_id,
  bot_id: 'bot',
  status: 'busy',
  executions:
    run_id === undefined ? undefined : [{ native_run_id: `native-${run_id}`, run_id, role: 'main' }],
})

/** An observer whose requests are answered by `answer`. */
function observe(answer: (signal?: AbortSignal | null) => Response | Promise<Response>) {
  const fetch = vi.fn(async (_input: unknown, init?: RequestInit) => answer(init?.signal))
  const activity = new BotActivity()
  let publish: (event: ThreadEvent | null) => void = () => {}
  const { stop } = observeThreads({
    activity,
    owner: 'ada',
    transport: () => ({ base: 'https://runtime', fetch }),
    watch(listener) {
      publish = listener
      return () => {
        publish = () => {}
      }
    },
  })
  onTestFinished(stop)
  // `publish` is looked up at each call, so that after `stop` an event meets the empty function
  // and not the old listener.
  return { activity, fetch, stop, publish: (event: ThreadEvent | null) => publish(event) }
}

it('reads the list once for changes in a row, and never without a change', async () => {
  const { activity, fetch, publish } = observe(() => Response.json([busy('a')]))
  await expect.poll(activity.getSnapshot).toEqual([busy('a')])
  // The first four events come at 0, 50, 100 and 150 ms, and each starts the 100 ms wait anew. The
  // one further read therefore begins at 250 ms, just as the loop ends.
  for (const event_type of ['runs', 'messages', 'account', 'bots', 'jobs'] as const) {
    publish({ event_type } as ThreadEvent)
    await vi.advanceTimersByTimeAsync(50)
  }
  // "jobs" changes nothing here: the last one that counts was 100 ms ago.
  expect(fetch).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(600_000)
  expect(fetch).toHaveBeenCalledTimes(2)
})

it('waits longer after each failure, but not once something changed', async () => {
  let works = false
  const { fetch, publish } = observe(() => (works ? Response.json([]) : new Response(null, { status: 503 })))
  // `reads` is the index, and the first read took place at the start, so one more is expected just
  // before each wait ends. After the seventh wait the eighth read has failed too.
  for (const [reads, wait] of [1_000, 2_000, 4_000, 8_000, 16_000, 30_000, 30_000].entries()) {
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(fetch).toHaveBeenCalledTimes(reads + 1)
    await vi.advanceTimersByTimeAsync(1)
  }
  works = true
  // The change replaces the pending 30-second wait with 100 ms and brings the ninth read.
  publish(null)
  await vi.advanceTimersByTimeAsync(100)
  expect(fetch).toHaveBeenCalledTimes(9)
  works = false
  publish(null)
  // The success has set the failures back to zero: read ten fails after 100 ms, and read eleven
  // follows after 1,000 ms instead of 30,000.
  await vi.advanceTimersByTimeAsync(1_100)
  expect(fetch).toHaveBeenCalledTimes(11)
})

it('asks again when a list never comes', async () => {
  const limit = new AbortController()
  // The fake timers don't drive `AbortSignal.timeout`, so the first read gets a signal that the
  // test aborts itself.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal)
  const { fetch } = observe(
    (signal) =>
      new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  // Lets the read get as far as its fetch. A signal aborted before that would fire no event for
  // the listener, and the request would hang for good.
  await vi.advanceTimersByTimeAsync(0)
  limit.abort()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(fetch).toHaveBeenCalledTimes(2)
})

it('shows an accepted message at once, also against a list that was on its way', async () => {
  const list = Promise.withResolvers<Response>()
  // The read has noted the store's version before `observe` returns, so what is accepted below
  // counts as newer than the empty list.
  const { activity, stop } = observe(() => list.promise)
  const answer = { accepted: true, run_id: 'r', native_run_id: 'native-r', thread_id: 'a' }
  rememberChat('ada', 'bot', answer)
  // Belongs to another owner, so `accept` drops it and thread "b" doesn't show.
  rememberChat('ben', 'bot', { ...answer, thread_id: 'b' })
  await vi.advanceTimersByTimeAsync(0)
  list.resolve(Response.json([]))
  await vi.advanceTimersByTimeAsync(0)
  expect(activity.getSnapshot()).toEqual([busy('a', 'r')])

  stop()
  rememberChat('ada', 'bot', answer)
  await vi.advanceTimersByTimeAsync(0)
  expect(activity.getSnapshot()).toEqual([])
})

/**
 * If `accept` wrote this thread anew, only the main run would be left; the worker's entry makes
 * that visible.
 */
const working: ActivityThread = {
  ...busy('a'),
  executions: [
    { native_run_id: 'native-r', run_id: 'r', role: 'main' },
    { native_run_id: 'native-w', run_id: 'w', role: 'worker' },
  ],
}

it.each([
  { name: 'ended runs', stored: [], runs: [{ status: 'completed' }, { status: 'failed' }], shown: [] },
  { name: 'workers', stored: [], runs: [{ status: 'running', session_kind: 'worker' }], shown: [] },
  { name: 'a run at work', stored: [], runs: [{ status: 'running' }], shown: [busy('a', 'r')] },
  { name: 'a run without a status', stored: [], runs: [{}], shown: [busy('a', 'r')] },
  {
    name: 'a run that is followed already',
    stored: [working],
    runs: [{ status: 'running' }],
    shown: [working],
  },
])('takes from a bot’s run list only what goes on: $name', async ({ stored, runs, shown }) => {
  const { activity } = observe(() => Response.json(stored))
  await expect.poll(activity.getSnapshot).toEqual(stored)
  const rows: Run[] = runs.map((run) => ({
    id: 'r',
    agent_thread_id: 'a',
    agent_run_id: 'native-r',
    created_at: '',
    ...run,
  }))
  await nativeRunList('ada', 'bot', () => ({ base: '', fetch: async () => Response.json(rows) }))
  await vi.advanceTimersByTimeAsync(0)
  expect(activity.getSnapshot()).toEqual(shown)
})
