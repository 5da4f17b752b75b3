/*
 * Drives the alerts against a fake service whose answers are queued in advance, and counts reads,
 * notifications and acknowledgements. Creating the alerts already starts the first read, so a test
 * either lets that settle or sends events while it is still under way.
 */
import { expect, it, vi } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { createRecordingRemovalAlerts } from './recording-removal-alerts.ts'

const silent = { id: 'silent', reason: 'no_speech' }
const other = { id: 'other', reason: 'too_short' }

/** A service that lists `removals` for each read in turn and then none. */
function watch(...removals: (object[] | Error)[]) {
  const acknowledged: unknown[] = []
  const api = vi.fn(async (_path: string, method = 'GET', body?: unknown) => {
    // A GET takes the next queued answer, and a queued Error is thrown as a failed read. A POST
    // only records its body.
    const answer = method === 'POST' ? acknowledged.push(body) : (removals.shift() ?? [])
    if (answer instanceof Error) throw answer
    return answer
  })
  const notify = vi.fn()
  // A timer fires after the pending promise steps have run, so a chain of read, notify and
  // acknowledge is over by then.
  const settled = () => new Promise((resolve) => setTimeout(resolve))
  return { api, notify, acknowledged, settled, ...createRecordingRemovalAlerts(api, notify) }
}

it.each([
  { name: 'nothing', removals: [[]], shown: 0, acknowledged: [] },
  { name: 'a silent recording', removals: [[silent, other]], shown: 1, acknowledged: [{ ids: ['silent'] }] },
  { name: 'other reasons', removals: [[other]], shown: 0, acknowledged: [] },
  {
    name: 'a notice that stays listed',
    removals: [[silent], [silent]],
    shown: 1,
    acknowledged: [{ ids: ['silent'] }, { ids: ['silent'] }],
  },
  {
    name: 'a read that failed first',
    removals: [new Error('offline'), [silent]],
    shown: 1,
    acknowledged: [{ ids: ['silent'] }],
  },
])('tells once of recordings without speech: $name', async ({ removals, shown, acknowledged }) => {
  const alerts = watch(...removals)
  await alerts.settled()
  // A null event asks for another read. A notice listed again in this second pass is acknowledged
  // again but not shown again.
  alerts.event(null)
  await alerts.settled()
  expect(alerts.notify).toHaveBeenCalledTimes(shown)
  expect(alerts.acknowledged).toEqual(acknowledged)
})

it('reads again only for removed recordings, and never after the end', async () => {
  const { api, event, close, settled } = watch()
  const types = ['recordings', 'recording-removals', 'meetings'] as const
  // Of these three, only recording-removals asks for a read: an inserted recording has removed
  // nothing.
  for (const event_type of types) event({ event_type, operation: 'INSERT' } as ThreadEvent)
  await settled()
  // The read under way, and one for all that came meanwhile.
  expect(api).toHaveBeenCalledTimes(2)
  event({ event_type: 'recordings', operation: 'DELETE' } as ThreadEvent)
  await settled()
  expect(api).toHaveBeenCalledTimes(3)
  close()
  event(null)
  await settled()
  expect(api).toHaveBeenCalledTimes(3)
})
