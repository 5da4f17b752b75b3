import { backoff } from '#common/backoff.ts'
import type { CalendarAgenda, CalendarEvent } from '#common/records/calendar.ts'
import type { MeetingNotificationItem } from '#common/records/meeting-notification-item.ts'
import type { MeetingNotifications } from '../notices/meeting-notifications.ts'
import type { RecordingParts } from './recording-parts.ts'

type Fetch = typeof fetch
type RecordingPreferences = {
  recording_method?: string
  auto_record?: boolean
  auto_detect_meetings?: boolean
  auto_record_calendar?: boolean
}

const patience = 30_000
const days = 7

/** The user's calendar from this morning on, for a week. */
async function loadTrayAgenda(
  apiUrl: string,
  token: string,
  signal: AbortSignal,
  now: number,
  fetch: Fetch = globalThis.fetch,
): Promise<CalendarAgenda> {
  const start = new Date(now)
  start.setHours(0, 0, 0, 0)
  const end = new Date(start)
  // By the calendar: a day may have 23 hours.
  end.setDate(end.getDate() + days)
  const range = new URLSearchParams({ start: start.toISOString(), end: end.toISOString() })
  const headers = { Authorization: `Bearer ${token}` }
  const answer = await fetch(`${apiUrl}/calendar-events?${range}`, { headers, signal })
  const agenda = answer.ok ? ((await answer.json()) as CalendarAgenda | null) : null
  if (!Array.isArray(agenda?.items)) throw new Error('Unable to load calendar events')
  return agenda
}

/** Whether a detected call, with the calendar event that it belongs to, is recorded by itself. */
export function shouldAutoRecord(
  event: Pick<CalendarEvent, 'captureMode'> | undefined,
  enabled: boolean,
  detectMeetings: boolean,
  recordCalendar: boolean,
) {
  if (event?.captureMode) return event.captureMode === 'desktop'
  return enabled && (detectMeetings || (recordCalendar && event !== undefined))
}

/** Keeps calendar, preferences and notices of the signed-in user fresh. Only the newest refresh changes anything. */
export function createAgendaRefresh(
  { apiUrl, clock, state, controller, detection, navigate, update }: RecordingParts,
  notifications: Pick<MeetingNotifications, 'agenda' | 'ready'>,
  fetch: Fetch = globalThis.fetch,
) {
  const { detector, autoSource } = detection
  /** How often in a row the preferences could not be read. */
  let failures = 0
  let dropRetry = () => {}

  async function takeBackAutomatic() {
    if (state.following.phase !== 'none' && !controller.provisional) return
    const event = detector.call
      ? detection.matchingCalendarEvent(detector.call, state.agenda.items, clock.now())
      : undefined
    const { autoEnabled, autoDetectMeetings, autoRecordCalendar } = state
    if (shouldAutoRecord(event, autoEnabled, autoDetectMeetings, autoRecordCalendar)) return
    if (controller.provisional && !(await controller.discardProvisional())) return
    state.following = { phase: 'none' }
    // What the user refused to have recorded stays refused, also when the preferences could not be read for once.
    if (detector.decision === 'refused') return
    detector.reset()
    autoSource.reset()
  }

  return async function refreshAgenda() {
    state.agendaRequest?.abort()
    dropRetry()
    const { session } = controller
    if (!session || state.quitting) return
    const request = new AbortController()
    state.agendaRequest = request
    const stopWaiting = clock.after(patience, () => request.abort())
    const { signal } = request
    const isCurrent = () =>
      state.agendaRequest === request && !signal.aborted && controller.session?.owner === session.owner

    async function read<Answer>(path: string) {
      const headers = { Authorization: `Bearer ${session?.token}` }
      const answer = await fetch(apiUrl + path, { headers, signal })
      if (!answer.ok) throw new Error(`The service answered ${answer.status}.`)
      return (await answer.json()) as Answer
    }

    try {
      const [agenda, preferences] = await Promise.allSettled([
        loadTrayAgenda(apiUrl, session.token, signal, clock.now(), fetch),
        read<RecordingPreferences>('/recording-preferences'),
      ])
      // Out of time is a failure like any other; out of date is nobody's business.
      if (state.agendaRequest !== request || controller.session?.owner !== session.owner) return
      const wanted = preferences.status === 'fulfilled' ? preferences.value : null
      // Until they are known again no call is recorded by itself.
      if (!wanted) dropRetry = clock.after(backoff(failures), () => void refreshAgenda())
      failures = wanted ? 0 : failures + 1
      if (wanted) controller.serviceAnswers()
      state.autoEnabled = wanted?.auto_record === true && wanted.recording_method === 'desktop'
      state.autoDetectMeetings = wanted !== null && wanted.auto_detect_meetings !== false
      state.autoRecordCalendar = wanted !== null && wanted.auto_record_calendar !== false
      if (agenda.status === 'fulfilled') {
        state.agenda = agenda.value
        state.calendarStatus = agenda.value.connected ? '' : 'Connect a calendar to see events'
        notifications.agenda(agenda.value.items)
      } else state.calendarStatus = 'Unable to load calendar events'
      await takeBackAutomatic()

      // Without an answer the next refresh brings them.
      const notices = await read<MeetingNotificationItem[]>('/meeting-notifications').catch(() => null)
      if (Array.isArray(notices) && isCurrent()) {
        notifications.ready(notices, (id) => navigate({ page: 'meetings', id }))
      }
    } finally {
      stopWaiting()
    }
    update()
  }
}
