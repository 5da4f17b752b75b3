import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { publishEvent, watchEvents } from './event-bus.ts'
import { useLiveUpdates, watchUpdates, whileSeen } from './live-updates.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const event = (id: string, event_type: ThreadEvent['event_type'] = 'messages'): ThreadEvent => ({
  id,
  event_type,
  user_id: 'ada',
  operation: 'INSERT',
  entity_id: id,
})
const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((id) => event(id)) as [
  ThreadEvent,
  ThreadEvent,
  ThreadEvent,
  ThreadEvent,
]

it.each([
  { name: 'a burst is one batch', events: [a, b, c], batch: [a, b, c] },
  { name: 'only matching events count', events: [a, event('x', 'jobs')], batch: [a] },
  { name: 'a missed event makes it a full refresh', events: [a, null, b], batch: null },
  { name: 'missed events pass every filter', events: [null], batch: null },
])('refreshes 100 ms after the first event: $name', async ({ events, batch }) => {
  const refresh = vi.fn()
  const stop = watchUpdates(refresh, ({ event_type }) => event_type === 'messages')
  const [first, ...later] = events
  publishEvent(first ?? null)
  await vi.advanceTimersByTimeAsync(60)
  for (const each of later) publishEvent(each)
  await vi.advanceTimersByTimeAsync(39)
  expect(refresh).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(refresh.mock.calls).toEqual([[batch]])
  await vi.advanceTimersByTimeAsync(1_000)
  expect(refresh).toHaveBeenCalledOnce()
  stop()
})

it('leaves what only its viewer needs until the page is seen again', async () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const refresh = vi.fn()
  const stop = watchUpdates(
    refresh,
    whileSeen(() => true),
  )
  publishEvent(a)
  await vi.advanceTimersByTimeAsync(1_000)
  expect(refresh).not.toHaveBeenCalled()
  hidden.mockRestore()
  // As the feed tells it then.
  publishEvent(null)
  await vi.advanceTimersByTimeAsync(100)
  expect(refresh.mock.calls).toEqual([[null]])
  stop()
})

it('lets one refresh end before the next, which then has all events since', async () => {
  const ends: ((failed: boolean) => void)[] = []
  const refresh = vi.fn(
    () =>
      new Promise<void>((resolve, reject) =>
        ends.push((failed) => (failed ? reject(new Error('offline')) : resolve())),
      ),
  )
  const stop = watchUpdates(refresh, undefined, true)
  await vi.advanceTimersByTimeAsync(100)
  expect(refresh.mock.lastCall).toEqual([null])

  publishEvent(a)
  await vi.advanceTimersByTimeAsync(500)
  publishEvent(b)
  expect(refresh).toHaveBeenCalledOnce()
  ends[0]?.(true)
  await vi.advanceTimersByTimeAsync(99)
  expect(refresh).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(1)
  expect(refresh.mock.lastCall).toEqual([[a, b]])

  publishEvent(c)
  stop()
  ends[1]?.(false)
  publishEvent(d)
  await vi.advanceTimersByTimeAsync(1_000)
  expect(refresh).toHaveBeenCalledTimes(2)
})

it('gives an event to all listeners, whichever of them fails', () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const failure = new Error('broken')
  const heard = vi.fn()
  const stops = [
    watchEvents(() => {
      throw failure
    }),
    watchEvents(heard),
  ]
  publishEvent(a)
  for (const stop of stops) stop()
  publishEvent(b)
  expect(heard.mock.calls).toEqual([[a]])
  expect(report.mock.lastCall).toContain(failure)
})

function Screen(props: { refresh: () => void; type: string; enabled?: boolean }) {
  useLiveUpdates(props.refresh, ({ event_type }) => event_type === props.type, props.enabled)
  return null
}

it('refreshes a view with what it was last given, until it is disabled or gone', async () => {
  const [first, second] = [vi.fn(), vi.fn()]
  const { render, unmount } = mount(<Screen refresh={first} type="jobs" />)
  publishEvent(a)
  render(<Screen refresh={second} type="messages" />)
  publishEvent(b)
  await vi.advanceTimersByTimeAsync(100)
  expect(second.mock.calls).toEqual([[[b]]])

  render(<Screen refresh={second} type="messages" enabled={false} />)
  publishEvent(c)
  await vi.advanceTimersByTimeAsync(100)
  render(<Screen refresh={second} type="messages" />)
  publishEvent(d)
  unmount()
  await vi.advanceTimersByTimeAsync(100)
  expect(second).toHaveBeenCalledOnce()
  expect(first).not.toHaveBeenCalled()
})
