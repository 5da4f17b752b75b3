/*
 * Checks which calls are recorded automatically, and how a refresh of the agenda copes with
 * failing, slow and outdated answers. Each refresh test gets its own pretended recording and a
 * fetch that answers by path from a table. Tests change that table between refreshes to let the
 * service fail, recover or wait, and then look at the shared state, the requests noted or the
 * calls of the mocks. Tests of retries move the pretended clock on instead of waiting.
 */
import { expect, test, vi } from 'vitest'
import { createAgendaRefresh, shouldAutoRecord } from './agenda-refresh.ts'
import { ben, pretendRecording } from './pretended-recording.test-support.ts'

// A capture mode on the event decides alone, whatever the three switches say. Without one,
// recording must be on, and either calls in general or calendar events must be wanted. With calls
// off and calendar on, an empty event is recorded, but a call without an event isn't.
test.each([
  [{ captureMode: 'desktop' as const }, false, false, false, true],
  [{ captureMode: 'bot' as const }, true, true, true, false],
  [{ captureMode: 'disabled' as const }, true, true, true, false],
  [{}, false, true, true, false],
  [undefined, true, true, false, true],
  [{}, true, false, true, true],
  [undefined, true, false, true, false],
  [{}, true, false, false, false],
])(
  'a call of event %o (on: %s, calls: %s, calendar: %s) is recorded: %s',
  (event, on, calls, calendar, recorded) => {
    expect(shouldAutoRecord(event, on, calls, calendar)).toBe(recorded)
  },
)

const preferences = {
  recording_method: 'desktop',
  auto_record: true,
  auto_detect_meetings: true,
  auto_record_calendar: false,
}

/** A refresh whose service answers by path: with a value, with a failure, or later. */
async function startRefreshing() {
  const recording = await pretendRecording()
  const agenda = { connected: true, items: [{ id: 'standup', title: 'Standup', start: '', allDay: false }] }
  const answers: Record<string, unknown> = {
    '/calendar-events': agenda,
    '/recording-preferences': preferences,
    '/meeting-notifications': [{ id: 'm' }],
  }
  const asked: { path: string; query: URLSearchParams }[] = []
  const fetch = vi.fn(async (address: string) => {
    const { pathname, searchParams } = new URL(address)
    asked.push({ path: pathname, query: searchParams })
    // The table is read at the moment of the request, so changing it later doesn't touch a request
    // under way. The abort signal is ignored here: even an aborted request still brings its
    // answer.
    const answer = await answers[pathname]
    if (answer instanceof Error) throw answer
    return new Response(JSON.stringify(answer))
  })
  const notifications = { agenda: vi.fn(), ready: vi.fn() }
  const refresh = createAgendaRefresh(recording.parts, notifications, fetch as never)
  return { ...recording, answers, asked, agenda, notifications, refresh }
}

test('brings calendar, preferences and notices; the calendar’s week begins and ends at midnight', async () => {
  const { asked, agenda, notifications, refresh, state, update } = await startRefreshing()
  await refresh()
  expect(state).toMatchObject({
    agenda,
    calendarStatus: '',
    autoEnabled: true,
    autoDetectMeetings: true,
    autoRecordCalendar: false,
  })
  expect(notifications.agenda).toHaveBeenCalledWith(agenda.items)
  expect(notifications.ready).toHaveBeenCalledWith([{ id: 'm' }], expect.any(Function))
  expect(update).toHaveBeenCalled()
  // The calendar is asked first, so its request is the first one noted. A missing parameter would
  // give an invalid date, whose hour is NaN and not 0.
  const range = ['start', 'end'].map((name) => new Date(asked[0]?.query.get(name) ?? ''))
  expect(range.map((time) => time.getHours())).toEqual([0, 0])
})

test('what fails leaves the rest as it was', async () => {
  const { agenda, answers, refresh, state } = await startRefreshing()
  await refresh()
  answers['/calendar-events'] = new Error('Out of order')
  answers['/meeting-notifications'] = new Error('Out of order')
  await refresh()
  expect(state).toMatchObject({
    agenda,
    calendarStatus: 'Unable to load calendar events',
    autoEnabled: true,
  })
  // Unlike the agenda, unread preferences don't keep their last values: the switches go off until
  // they can be read again.
  answers['/recording-preferences'] = new Error('Out of order')
  await refresh()
  expect(state).toMatchObject({ autoEnabled: false, autoDetectMeetings: false })
})

test('preferences that could not be read are asked for again soon, and less and less often', async () => {
  const { answers, asked, clock, refresh, state, update } = await startRefreshing()
  const times = () => asked.filter(({ path }) => path === '/recording-preferences').length
  answers['/recording-preferences'] = new Error('Out of order')
  await refresh()
  update.mockClear()
  clock.pass(1_000)
  // The first retry comes after 1,000 ms, the second 2,000 ms after the first has failed. Its
  // update shows that the next timer is set; moving the clock on earlier would miss that timer.
  await expect.poll(() => update.mock.calls).toHaveLength(1)
  answers['/recording-preferences'] = preferences
  clock.pass(1_999)
  expect(times()).toBe(2)
  clock.pass(1)
  await expect.poll(() => state.autoEnabled).toBe(true)
  clock.pass(60_000)
  expect(times()).toBe(3)
})

test('what an outage kept from the service is sent by itself after it', async () => {
  const { answers, clock, controller, refresh, stopAndSend, upload } = await startRefreshing()
  answers['/recording-preferences'] = new Error('Out of order')
  await refresh()
  const outage = Object.assign(new Error('Upload interrupted'), { isOutage: true })
  for (const title of ['One', 'Two']) {
    upload.mockRejectedValueOnce(outage)
    await controller.start(title)
    await stopAndSend()
  }
  expect(controller.pending).toHaveLength(2)
  answers['/recording-preferences'] = preferences
  // This brings the retry of the failed refresh. Once it has read the preferences it calls
  // serviceAnswers on the controller, and both recordings must go out without the user.
  clock.pass(1_000)
  await expect.poll(() => controller.pending).toEqual([])
})

test('only the newest refresh counts, and only for whom it was made', async () => {
  const { answers, controller, notifications, refresh, state } = await startRefreshing()
  const late = Promise.withResolvers<unknown>()
  answers['/calendar-events'] = late.promise
  const first = refresh()
  answers['/calendar-events'] = { connected: false, items: [] }
  await refresh()
  // If this outdated answer counted, the status would become empty, because it says that a
  // calendar is connected.
  late.resolve({ connected: true, items: [] })
  await first
  expect(state.calendarStatus).toBe('Connect a calendar to see events')

  const others = Promise.withResolvers<unknown>()
  answers['/calendar-events'] = others.promise
  const ofMira = refresh()
  await controller.setSession(ben)
  // The earlier refresh has already passed on its agenda, and that call would fail the check
  // below.
  notifications.agenda.mockClear()
  others.resolve({ connected: true, items: [] })
  await ofMira
  expect(notifications.agenda).not.toHaveBeenCalled()
})

test('a call that the user refused stays refused when the preferences can’t be read', async () => {
  const { answers, detection, refresh } = await startRefreshing()
  const { detector } = detection
  const reset = vi.spyOn(detector, 'reset')
  answers['/recording-preferences'] = new Error('Out of order')
  // Unread preferences switch automatic recording off, which otherwise resets the detector. The
  // second refresh differs only in the decision, and shows that the reset does happen without a
  // refusal.
  detector.decision = 'refused'
  await refresh()
  expect(reset).not.toHaveBeenCalled()
  detector.decision = 'open'
  await refresh()
  expect(reset).toHaveBeenCalled()
})
