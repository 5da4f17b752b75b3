import { expect, it, onTestFinished, vi } from 'vitest'
import type { ActivityThread } from '#common/records/run.ts'
import { followThread } from './follow-thread.ts'

function follow(answer: () => Promise<Response>) {
  const fetch = vi.fn((_url: RequestInfo | URL) => answer())
  const changed = vi.fn<(thread: ActivityThread) => void>()
  const transport = () => ({ base: 'https://runtime', fetch })
  const stop = followThread({ owner: 'ada', thread: 'a', bot: 'bot', transport, changed })
  onTestFinished(stop)
  return { fetch, changed, stop }
}

it('tells only states of its own thread', async () => {
  const busy = { thread_id: 'a', bot_id: 'bot', status: 'busy' }
  const idle = { ...busy, status: 'idle' }
  const foreign = [
    { ...busy, thread_id: 'b' },
    { ...busy, bot_id: 'other' },
    { ...busy, status: 'asleep' },
    null,
  ]
  const text = [busy, ...foreign, idle].map((state) => `event: values\ndata: ${JSON.stringify(state)}\n\n`)
  const { fetch, changed } = follow(async () => new Response(text.join('')))
  await expect.poll(() => changed.mock.calls).toEqual([[busy], [idle]])
  expect(fetch.mock.lastCall?.[0]).toBe('https://runtime/v2/activity/threads/a/stream')
})

it('joins again after growing waits, until it is stopped', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { fetch, stop } = follow(() => Promise.reject(new Error('offline')))
  for (const [joins, wait] of [1_000, 2_000, 4_000, 8_000, 16_000, 30_000, 30_000].entries()) {
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(fetch).toHaveBeenCalledTimes(joins + 1)
    await vi.advanceTimersByTimeAsync(1)
  }
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch).toHaveBeenCalledTimes(8)
})
