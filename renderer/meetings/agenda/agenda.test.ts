/*
 * Runs createAgenda against a pretended workspace, with no page drawn. `start` puts one block on
 * screen, keeps in `saved` whatever reaches PATCH /calendar-join, and pretends the handoff to the
 * desktop app. The tests then call `choose`, `retry` and `connect`, and compare the store's
 * `choices`, `problem` and `connecting` with the saves in their order. To make the service refuse
 * or dawdle, a test replaces the entry in `answers` after `start`, and may put `save` back.
 */
import { expect, test, vi } from 'vitest'
import type { CalendarEvent, CaptureMode } from '#common/records/calendar.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createAgenda } from './agenda.ts'

/**
 * The default 'bot' is the former mode that `choose` falls back to when no app takes the
 * recording.
 */
const event = (id: string, captureMode: CaptureMode = 'bot'): CalendarEvent => ({
  id,
  title: id,
  start: '2030-01-01T10:00:00Z',
  allDay: false,
  captureMode,
})

function start({
  isTaken = true,
  ...services
}: { isTaken?: boolean } & Parameters<typeof createAgenda>[1] = {}) {
  const { app, answers, showSuccess, showError } = startWorkspace()
  const handoff = { confirm: vi.fn(async () => isTaken), cancel: vi.fn() }
  const handoffDesktopRecording = vi.fn(() => handoff)
  // `services` comes last, so that a test can override even `isMobileBrowser`, which must be false
  // for any handoff.
  const agenda = createAgenda(app, { handoffDesktopRecording, isMobileBrowser: false, ...services })
  const saved: [string, CaptureMode][] = []
  const save = (body: unknown) => {
    const { event_id, mode } = body as { event_id: string; mode: CaptureMode }
    saved.push([event_id, mode])
    // Without a `captureMode` in the answer, `saveChoice` keeps the mode that was sent.
    return { enabled: mode === 'bot' }
  }
  answers['PATCH /calendar-join'] = save
  const read = vi.fn(async () => ({ agenda: { connected: true, items: [] }, savedAt: Date.now() }))
  // Something must be on screen: with no block shown, `fail` reports elsewhere and `problem` stays
  // null.
  agenda.show([{ key: crypto.randomUUID(), load: read }])
  return { agenda, answers, save, saved, handoff, handoffDesktopRecording, read, showSuccess, showError }
}

// 'desktop' is saved before `confirm` is awaited. If that gives false, the former 'bot' is saved
// over it and no success is told.
test.each([
  {
    name: 'the desktop app takes the recording',
    isTaken: true,
    expected: ['desktop'],
    told: ['This meeting will be recorded using your computer audio.'],
  },
  {
    name: 'no app is there, and the bot joins after all',
    isTaken: false,
    expected: ['desktop', 'bot'],
    told: [],
  },
])('$name', async ({ isTaken, expected, told }) => {
  const { agenda, saved, showSuccess } = start({ isTaken })
  await agenda.choose(event('planning'), 'desktop')
  expect(saved.map(([, mode]) => mode)).toEqual(expected)
  expect(showSuccess.mock.calls.flat()).toEqual(told)
  expect(agenda.get().choices).toEqual({})
})

test('a phone held sideways hands nothing over', async () => {
  const { agenda, handoffDesktopRecording } = start({ isMobileBrowser: true })
  await agenda.choose(event('planning'), 'desktop')
  expect(handoffDesktopRecording).not.toHaveBeenCalled()
})

test('a refused choice is taken back, and "Retry" repeats it', async () => {
  const { agenda, answers, save, saved, handoff, read } = start()
  answers['PATCH /calendar-join'] = new Error('The organiser doesn’t allow it.')
  await agenda.choose(event('planning'), 'desktop')
  expect(agenda.get()).toMatchObject({ choices: {}, problem: { text: 'The organiser doesn’t allow it.' } })
  // The handoff began before the save, within the click, so a failed save has to call it off.
  expect(handoff.cancel).toHaveBeenCalled()
  // Perhaps only the answer was lost.
  await expect.poll(() => read).toHaveBeenCalled()

  answers['PATCH /calendar-join'] = save
  await agenda.retry()
  // The refused attempt never reached `save`, so the one entry is the retry's.
  expect(saved).toEqual([['planning', 'desktop']])
  expect(agenda.get().problem).toBeNull()
})

test('an event whose choice is being saved holds up no other', async () => {
  const { agenda, answers, save, saved } = start()
  const late = Promise.withResolvers<void>()
  answers['PATCH /calendar-join'] = async (body: { event_id: string }) => {
    if (body.event_id === 'slow') await late.promise
    return save(body)
  }
  const slow = agenda.choose(event('slow'), 'disabled')
  // Returns at once, because 'slow' is still among the choices. It is dropped, not queued:
  // 'desktop' never shows up in `saved`.
  void agenda.choose(event('slow'), 'desktop')
  await agenda.choose(event('quick'), 'disabled')
  expect(saved).toEqual([['quick', 'disabled']])
  expect(agenda.get().choices).toEqual({ slow: 'disabled' })
  late.resolve()
  await slow
  expect(saved.slice(1)).toEqual([['slow', 'disabled']])
})

test.each([
  { name: 'no page to allow it on', answer: {}, problem: 'Something went wrong. Please try again.' },
  { name: 'a page that can’t be opened', answer: { url: 'javascript:alert()' }, problem: 'Unsupported URL' },
])('a connection with $name can be tried again at once', async ({ answer, problem }) => {
  // `openExternal` isn't replaced here, so the second case gets its problem from the real one.
  const { agenda } = start({ connectMeetingCalendar: async () => answer })
  await agenda.connect('googlecalendar')
  expect(agenda.get()).toMatchObject({ connecting: null, problem: { text: problem } })
})

test('a connection waits ten minutes for its user', async () => {
  // Must come before `connect`, or its timeout would run on the real clock.
  vi.useFakeTimers()
  const url = 'https://calendar.example/allow'
  const openExternal = vi.fn(async () => {})
  const { agenda } = start({ connectMeetingCalendar: async () => ({ url }), openExternal })
  await agenda.connect('googlecalendar')
  expect(agenda.get().connecting).toEqual({ url })
  vi.advanceTimersByTime(600_000)
  vi.useRealTimers()
  expect(agenda.get()).toMatchObject({
    connecting: null,
    problem: { text: 'Connection timed out. Please try again.' },
  })
})
