import { createStore } from 'zustand/vanilla'
import type { CalendarAgenda, CalendarEvent, CaptureMode } from '#common/records/calendar.ts'
import type { App } from '#renderer/app/app.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import { endWith } from '#renderer/app/watch.ts'
import { connectMeetingCalendar } from '#renderer/data/connections.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { libraryResource } from '#renderer/data/library.ts'
import {
  keepLibrary,
  type LibraryResource,
  type LibrarySnapshot,
  peekLibrary,
  refreshLibrary,
  updateLibrary,
} from '#renderer/data/library-cache.ts'
import { isMobileBrowser } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { handoffDesktopRecording } from '../new-meeting/desktop-handoff.ts'
import { blockDays } from './agenda-pages.ts'
import { date, dayAfter } from './calendar-time.ts'

/** Some days of the calendar, as the service told them at a time. */
type CalendarBlock = { agenda: CalendarAgenda; savedAt: number }

type KnownDays = { from: string; until: string; agenda: CalendarAgenda }

export type CalendarSlug = 'googlecalendar' | 'microsoft-outlook-calendar'

export type AgendaState = {
  /** What the user has just chosen, by event, until the service has it. */
  choices: Readonly<Record<string, CaptureMode>>
  /** What went wrong last, and how to try it again. */
  problem: { text: string; retry?: () => Promise<void> } | null
  /** How far the connection of a calendar is: being started, or waiting for the user on another page. */
  connecting: { opening: CalendarSlug } | { url: string } | null
}

const firstState: AgendaState = { choices: {}, problem: null, connecting: null }

/** How old the agenda may be when the user comes back to it. */
const freshTime = 60_000
/** How long the user may take to allow the connection. */
const connectingTime = 600_000

const ownServices = { handoffDesktopRecording, connectMeetingCalendar, openExternal, isMobileBrowser }

/** What the calendar holds next, and who records it. */
export function createAgenda(app: App, services: Partial<typeof ownServices> = {}) {
  const { handoffDesktopRecording, connectMeetingCalendar, openExternal, isMobileBrowser } = {
    ...ownServices,
    ...services,
  }
  const { account } = app
  const store = createStore<AgendaState>(() => firstState)
  const { getState: get, setState: set } = store

  /** All blocks that were read, by their key. */
  const blocks = new Map<string, LibraryResource<CalendarBlock>>()
  const askedAt = new Map<string, number>()
  /** The days on screen last, for as long as newer ones can't be had, also after a restart. */
  const lastDays = libraryResource('calendar-last-days', async (): Promise<KnownDays | null> => null)
  /** The blocks on screen. */
  let shown: readonly LibraryResource<CalendarBlock>[] = []
  let connectionChangedAt = 0
  let connectionTimer: ReturnType<typeof setTimeout> | undefined

  /** The calendar's week from this midnight on. */
  function block(from: Date) {
    const [start, end] = [from, dayAfter(from, blockDays)].map((day) => day.toISOString()) as [string, string]
    const made = libraryResource(`calendar-links:${start}:${end}`, async (api): Promise<CalendarBlock> => {
      askedAt.set(made.key, Date.now())
      const query = new URLSearchParams({ start, end, watch: 'true' })
      const agenda = await api<CalendarAgenda>(`/calendar-events?${query}`)
      if (!Array.isArray(agenda?.items)) throw new Error(t('Something went wrong. Please try again.'))
      return { agenda, savedAt: Date.now() }
    })
    const known = blocks.get(made.key)
    if (!known) blocks.set(made.key, made)
    return known ?? made
  }

  function remember(from: Date, until: Date, agenda: CalendarAgenda) {
    keepLibrary(lastDays, { from: from.toISOString(), until: until.toISOString(), agenda })
  }

  /** What was on screen of the week from this midnight on: blocks are counted from today, and at midnight all are new. */
  function recall(from: Date): CalendarAgenda | undefined {
    const known = peekLibrary(lastDays)
    if (!known || from < new Date(known.from) || from >= new Date(known.until)) return undefined
    const { connected, items } = known.agenda
    const until = dayAfter(from, blockDays)
    const isWithin = ({ start, end }: CalendarEvent) => date(start) < until && date(end ?? start) >= from
    return { connected, items: items.filter(isWithin) }
  }

  /** Says which blocks are on screen; none once the agenda has gone. */
  function show(next: typeof shown) {
    shown = next
    if (shown.length) return
    endConnecting()
    set({ problem: null })
  }

  async function refresh() {
    await Promise.all(shown.map(refreshLibrary))
  }

  /** Reads what is on screen again unless it is fresh. */
  function refreshOld({ key }: LibraryResource<CalendarBlock>, known: LibrarySnapshot<CalendarBlock>) {
    // The first answer is on its way.
    if (!known.data && !known.error) return
    const savedAt = known.data?.savedAt ?? 0
    const age = Date.now() - Math.max(savedAt, askedAt.get(key) ?? 0)
    if (savedAt < connectionChangedAt || age >= freshTime) void refresh()
  }

  /** Shows a failure in the agenda, or wherever the user has gone meanwhile. `lost` is what they wanted. */
  function fail(error: unknown, lost?: { text: string; retry: () => Promise<void> }) {
    if (account.signal.aborted) return
    const text = t(chatErrorMessage(error))
    if (shown.length) set({ problem: { text, retry: lost?.retry } })
    else if (lost) showFailureToast(app, new Error(text), lost)
    else app.showError(text)
  }

  /** Tries again what went wrong, and reads the calendar anew. */
  function retry() {
    const again = get().problem?.retry
    set({ problem: null })
    return again ? again() : refresh()
  }

  async function openLink(address: string) {
    set({ problem: null })
    await openExternal(address).catch((error) => fail(error))
  }

  /* Who records an event */

  function setChoice(id: string, mode?: CaptureMode) {
    const { [id]: _, ...others } = get().choices
    set({ choices: mode ? { ...others, [id]: mode } : others })
  }

  async function saveChoice(event_id: string, mode: CaptureMode) {
    const { enabled: joinEnabled, captureMode } = await account.api<{
      enabled: boolean
      captureMode?: CaptureMode
    }>('/calendar-join', 'PATCH', { event_id, scope: 'event', mode }, { timeoutMs: timeLimits.setting })
    const saved = { joinEnabled, captureMode: captureMode || mode }
    const change = (event: CalendarEvent) => (event.id === event_id ? { ...event, ...saved } : event)
    for (const block of blocks.values()) {
      updateLibrary(block, ({ agenda, savedAt }) => ({
        agenda: { ...agenda, items: agenda.items.map(change) },
        savedAt,
      }))
    }
  }

  /** Only a computer's browser may have the desktop app beside it. */
  const canHandOver = () => !app.desktop && !app.isPhone() && !isMobileBrowser

  /** Saves who records an event. One choice at a time for each; other events don't wait for it. */
  async function choose(event: CalendarEvent, mode: CaptureMode) {
    const { id } = event
    if (id in get().choices) return
    const former = captureMode(event)
    // The browser opens the link only within the user's click.
    const handoff = mode === 'desktop' && canHandOver() ? handoffDesktopRecording(id) : undefined
    let wanted = mode
    setChoice(id, wanted)
    set({ problem: null })
    try {
      await saveChoice(id, wanted)
      if (!handoff || (await handoff.confirm())) {
        app.showSuccess(choiceText(wanted, former, app.isPhone()))
      } else {
        // Without the app nobody would record.
        wanted = former
        setChoice(id, wanted)
        await saveChoice(id, wanted)
      }
    } catch (error) {
      handoff?.cancel()
      fail(error, { text: event.title, retry: () => choose(event, wanted) })
    }
    setChoice(id)
    void refresh()
  }

  /* The connection of a calendar */

  function endConnecting() {
    clearTimeout(connectionTimer)
    set({ connecting: null })
  }

  async function connect(slug: CalendarSlug) {
    const opening = { opening: slug }
    set({ connecting: opening, problem: null })
    try {
      const { connected, url } = await connectMeetingCalendar(slug, { destination: 'meetings' })
      if (connected) await refresh()
      else if (url) await openExternal(url)
      else throw new Error(t('Something went wrong. Please try again.'))
      if (get().connecting !== opening) return
      endConnecting()
      if (connected || !url) return
      set({ connecting: { url } })
      connectionTimer = setTimeout(() => {
        endConnecting()
        fail(new Error(t('Connection timed out. Please try again.')))
      }, connectingTime)
    } catch (error) {
      if (get().connecting === opening) endConnecting()
      fail(error)
    }
  }

  /** The user has come back from connecting a calendar: what was read before no longer counts. */
  function connectionReturned() {
    connectionChangedAt = Date.now()
    void refresh()
  }

  endWith(account.signal, () => clearTimeout(connectionTimer))

  return {
    lastDays,
    store,
    get,
    block,
    remember,
    recall,
    show,
    refresh,
    refreshOld,
    fail,
    retry,
    openLink,
    choose,
    connect,
    endConnecting,
    connectionReturned,
  }
}

/** Who records the event: what was chosen, or else what the calendar's own rules say. */
export function captureMode({ captureMode, joinEnabled }: CalendarEvent): CaptureMode {
  return captureMode || (joinEnabled ? 'bot' : 'disabled')
}

function choiceText(mode: CaptureMode, former: CaptureMode, isPhone: boolean) {
  if (mode === 'bot') return t('Tandelo will join and record this meeting.')
  if (!isPhone && mode === 'desktop') return 'This meeting will be recorded using your computer audio.'
  if (!isPhone && former === 'desktop')
    return 'This meeting will no longer be recorded using your computer audio.'
  return t('Tandelo will no longer join and record this meeting.')
}
