/*
 * Tests the worker line on a fake clock, with streams that the test writes by hand. Each fetch
 * hands over the controller of its response body; `tell` sends events into the newest one and
 * `fail` breaks it. The line's listener records the label at each notice, so the tests compare the
 * whole sequence of changes, not just the final text.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Execution } from '#common/records/run.ts'
import { createWorkerLine } from './worker-line.ts'

const worker: Execution = { role: 'worker', run_id: 'run', native_run_id: 'native', thread_id: 'thread' }
const now = Date.parse('2026-01-01T12:00:00Z')

/**
 * `seconds` counts from the start of the test: a negative value makes a step that was over before
 * the worker was joined, a positive one a live step.
 */
function step(call_id: string, seconds: number, activity: string, changes = {}) {
  const generated_at = new Date(now + seconds * 1_000).toISOString()
  const about = { type: 'worker_activity', bot_id: 'bot', run_id: 'run' }
  return { ...about, call_id, phase: 'start', activity, generated_at, ...changes }
}

/** A bot's worker whose stream each join of it finds as the test left it. */
function start() {
  vi.useFakeTimers({ now })
  onTestFinished(() => void vi.useRealTimers())
  const joins: ReadableStreamDefaultController<Uint8Array>[] = []
  const fetch = vi.fn(
    async (_url: unknown) => new Response(new ReadableStream({ start: (stream) => void joins.push(stream) })),
  )
  const transport = () => ({ base: 'https://runtime', fetch })
  const line = createWorkerLine('ada', 'bot')
  onTestFinished(line.stop)
  const labels: (string | null)[] = []
  line.subscribe(() => labels.push(line.getSnapshot()))
  const follow = (workers: Execution[], mainBusy = false) => line.follow({ workers, mainBusy, transport })
  const tell = async (...events: object[]) => {
    for (const event of events) {
      joins.at(-1)?.enqueue(new TextEncoder().encode(`event: custom\ndata: ${JSON.stringify(event)}\n\n`))
      // Gives the reader time to take the event. Three past steps pass in 30 ms, well within the
      // 100 ms that the line waits for more of them.
      await vi.advanceTimersByTimeAsync(10)
    }
  }
  return { labels, follow, tell, fetch, fail: () => joins.at(-1)?.error(new Error('offline')) }
}

it('shows only the last of the steps that a worker went through before', async () => {
  const { labels, follow, tell, fetch } = start()
  follow([worker])
  await vi.advanceTimersByTimeAsync(0)
  await tell(step('a', -30, 'Searching'), step('b', -20, 'Reading'), step('c', -10, 'Checking'))
  await tell(step('x', -5, 'Another run’s', { run_id: 'other' }))
  expect(labels).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  expect(labels).toEqual(['Checking'])
  await tell(step('d', 5, 'Writing'))
  expect(fetch.mock.lastCall?.[0]).toMatch(/^https:..runtime.v2.activity.threads.thread.runs.native.stream\?/)

  // While the bot itself is busy the line is empty, and afterwards the last step returns. The
  // worker stays connected throughout, hence the single fetch.
  follow([worker], true)
  follow([worker])
  follow([])
  expect(labels).toEqual(['Checking', 'Writing', null, 'Writing', null])
  expect(fetch).toHaveBeenCalledOnce()
})

it('keeps the line while it joins again, and gives it up after six failures', async () => {
  const { labels, follow, tell, fetch, fail } = start()
  follow([worker])
  await vi.advanceTimersByTimeAsync(0)
  await tell(step('a', 1, 'Searching'))
  for (const [joins, wait] of [500, 1_000, 2_000, 4_000, 8_000].entries()) {
    fail()
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(fetch).toHaveBeenCalledTimes(joins + 1)
    await vi.advanceTimersByTimeAsync(1)
  }
  expect(labels).toEqual(['Searching'])
  // The sixth failure finds no retries left, so the label is cleared, and a minute more brings no
  // further join.
  fail()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch).toHaveBeenCalledTimes(6)
  expect(labels).toEqual(['Searching', null])
})
