import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { createMeetingFailureAlerts, type ProcessingRow } from './meeting-failure-alerts.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/** A service whose rows the test changes. */
async function watch(meetings: ProcessingRow[], recordings: ProcessingRow[] = []) {
  const rows: Record<string, unknown> = { '/meetings?limit=100': meetings, '/recordings': recordings }
  const api = vi.fn(async (path: string) => {
    if (!(path in rows)) throw new Error('Not found')
    return rows[path]
  })
  const notify = vi.fn()
  const alerts = createMeetingFailureAlerts(api, notify)
  await vi.advanceTimersByTimeAsync(0)
  api.mockClear()
  const event = async (event_type: string, entity_id = '', operation = 'INSERT') => {
    alerts.event(event_type ? ({ event_type, entity_id, operation } as ThreadEvent) : null)
    await vi.advanceTimersByTimeAsync(100)
    return api.mock.calls.splice(0).map(([path]) => path)
  }
  return { rows, api, notify, alerts, event }
}

it.each([null, [null]])('alerts whatever the first answer was, even %j', async (recordings) => {
  const { rows, notify, event } = await watch([], recordings as never)
  rows['/recordings/r'] = { id: 'r', status: 'failed' }
  await event('recordings', 'r')
  expect(notify).toHaveBeenCalledOnce()
})

it.each([
  { name: 'turns failed', before: { status: 'transcribing' }, after: { status: 'uncertain' }, alerts: 1 },
  { name: 'has failed before', before: { status: 'failed' }, after: { status: 'failed' }, alerts: 0 },
  {
    name: 'stays failed in the other field',
    before: { processing_status: 'stopped' },
    after: { status: 'ready' },
    alerts: 0,
  },
  { name: 'is new and failed', before: undefined, after: { processing_status: 'canceled' }, alerts: 1 },
  { name: 'is ready', before: { status: 'queued' }, after: { status: 'ready' }, alerts: 0 },
])('alerts once for a meeting that $name', async ({ before, after, alerts }) => {
  const { rows, notify, event } = await watch(before ? [{ id: 'm', ...before }] : [])
  rows['/meetings/m'] = { id: 'm', ...after }
  expect(await event('meetings', 'm')).toEqual(['/meetings/m'])
  await event('meetings', 'm')
  expect(notify.mock.calls).toEqual(alerts ? [[{ id: 'm', ...before, ...after }]] : [])
})

it('alerts again when a meeting recovers and fails once more', async () => {
  const { rows, notify, event } = await watch([{ id: 'm', status: 'failed' }])
  for (const status of ['queued', 'failed']) {
    rows['/recordings/m'] = { id: 'm', status }
    await event('recordings', 'm')
  }
  expect(notify).toHaveBeenCalledOnce()
})

it('reads again only what an event concerns', async () => {
  const meetings = [
    { id: 'processing', processing_status: 'running' },
    { id: 'both', processing_status: 'queued' },
    { id: 'done', status: 'ready', processing_status: null },
  ]
  const recordings = [
    { id: 'uploading', status: 'uploading' },
    { id: 'both', status: 'transcribing' },
  ]
  const { event, alerts, api } = await watch(meetings, recordings)
  const processed = ['/meetings/processing', '/meetings/both']
  expect(await event('runs')).toEqual(processed)
  expect((await event('')).sort()).toEqual([...processed, '/recordings/uploading'].sort())
  expect(await event('messages')).toEqual([])

  alerts.event({ event_type: 'meetings', entity_id: 'processing' } as ThreadEvent)
  expect(await event('meetings', 'processing', 'DELETE')).toEqual([])
  expect(await event('runs')).toEqual(['/meetings/both'])

  alerts.event(null)
  alerts.close()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(api).not.toHaveBeenCalled()
})

it('compares with the first lists, and asks nothing more for a user who has left', async () => {
  const lists = Promise.withResolvers<ProcessingRow[]>()
  const api = vi.fn((path: string) =>
    path === '/recordings' || path.startsWith('/meetings?')
      ? lists.promise
      : Promise.resolve({ id: 'm', status: 'failed' }),
  )
  const notify = vi.fn()
  const open = [createMeetingFailureAlerts(api, notify), createMeetingFailureAlerts(api, notify)]
  for (const alerts of open) alerts.event({ event_type: 'meetings', entity_id: 'm' } as ThreadEvent)
  await vi.advanceTimersByTimeAsync(200)
  open[0]?.close()
  api.mockClear()
  lists.resolve([{ id: 'm', status: 'failed' }])
  await vi.advanceTimersByTimeAsync(0)
  expect(api.mock.calls).toEqual([['/meetings/m']])
  expect(notify).not.toHaveBeenCalled()
})
