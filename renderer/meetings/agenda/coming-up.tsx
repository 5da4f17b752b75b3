/*
 * Draws the agenda section from two sources: `useAgenda` gives the days, pages and reading state,
 * and the agenda's store gives the last problem and the state of a connection. `body` picks one
 * view from these: loading, nothing, the offer to connect, a single page, or a strip of pages that
 * can be swiped. The arrows drive the strip's pager or turn the single page, depending on
 * `isPaged`. Below the days come the library's own planned meetings, cut to the same stretch of
 * days.
 */
import { Calendar, ChevronRight } from 'lucide-react'
import { useEffect } from 'react'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { dayText, timeText } from '#renderer/kit/dates.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { meetings as allMeetings } from '../meetings.ts'
import { matchesMeeting } from '../rules/library-search.ts'
import { AgendaDays } from './agenda-days.tsx'
import { AgendaNavigation } from './agenda-navigation.tsx'
import { type AgendaPage, blockDays } from './agenda-pages.ts'
import { dayAfter } from './calendar-time.ts'
import { ConnectCalendar } from './connect-calendar.tsx'
import { useAgenda, useAgendaState } from './use-agenda.ts'
import { usePager } from './use-pager.ts'
import './coming-up.css'

type ComingUpProps = {
  /** What the user searches the meetings for; the agenda then shows only what matches. */
  searchQuery?: string
  /** Those of the library that are still to come. */
  meetings: readonly Meeting[]
  /** Opens one of them. */
  open: (id: string) => void
  /** Shows a calendar event that has no link to follow. */
  openEvent: (event: CalendarEvent) => void
}

/** What the calendar holds next, above the meetings that were. */
export function ComingUp({ searchQuery = '', meetings, open, openEvent }: ComingUpProps) {
  useLocale()
  const agenda = useAgenda(searchQuery)
  const { connected, isLoading, isPaged, page, pages, current, now, expanded, toggle } = agenda
  const { problem, connecting } = useAgendaState((state) => state)
  // Called even when nothing is paged, because hooks must run in the same order on each render.
  // Its result is then left unused.
  const pager = usePager({
    current,
    count: pages.length,
    isMoving: agenda.isMoving,
    onMove: agenda.startMoving,
    onSettle: agenda.settle,
  })
  const { endConnecting, retry } = allMeetings().agenda
  // Ending the connection also clears its ten-minute timer, which would otherwise report a timeout
  // although the calendar is there.
  useEffect(() => {
    if (connected) endConnecting()
  }, [connected, endConnecting])

  const isSearching = Boolean(searchQuery.trim())
  // A problem from the user's own action goes before a failed reading. "Retry" serves both:
  // without an action to repeat, it reads the calendar again.
  const error = problem?.text || agenda.error
  const view = { now, isSearching, expanded, toggle, openEvent }
  // A strip ends with its last page; single pages can always go further ahead, but not back before
  // the first.
  const turning = isPaged ? pager : { hasPrevious: current > 0, hasNext: true, go: agenda.turn }

  function body() {
    if (isLoading) return <AgendaLoading />
    // Not known yet is not the same as not connected: this must come first, or the offer to
    // connect would appear too early.
    if (connected === undefined) return null
    if (!connected) return <ConnectCalendar connecting={connecting} />
    // The key makes each page mount anew when the offset changes.
    if (!isPaged) return <AgendaDays key={page.offset} page={page} from={agenda.direction} {...view} />
    // All pages stay mounted so that a neighbour can be swiped in; `inert` keeps focus and clicks
    // off those that aren't current.
    return (
      <div className="agenda-pager" {...pager.strip}>
        {pages.map((page, index) => (
          <div key={page.offset} className="agenda-page" inert={index !== current}>
            <AgendaDays page={page} {...view} />
          </div>
        ))}
      </div>
    )
  }

  return (
    <section className="coming-up" aria-label={t('Coming up')}>
      <header>
        <h2>{t('Coming up')}</h2>
        {error && (
          <Failure retry={t('Retry')} onRetry={retry}>
            {error}
          </Failure>
        )}
        {connected !== false && !isSearching && (
          <AgendaNavigation
            {...turning}
            hasPrevious={turning.hasPrevious && !isLoading}
            hasNext={turning.hasNext && !isLoading}
          />
        )}
      </header>
      {body()}
      <SavedUpcoming meetings={savedUpcoming(meetings, searchQuery, page)} open={open} />
    </section>
  )
}

/** In place of the days, and as high as three of them. */
export function AgendaLoading() {
  return (
    <div className="agenda-loading">
      <NoContent waitingFor={t('Loading calendar')} />
    </div>
  )
}

/** The meetings that are planned for the week on screen. */
function savedUpcoming(meetings: readonly Meeting[], searchQuery: string, page: AgendaPage) {
  // Only what is left of the page's block counts. In a block of 7 days, an offset of 9 is 2 days
  // in, so 5 remain.
  const until = dayAfter(page.start, blockDays - (page.offset % blockDays))
  return meetings.filter((meeting) => {
    const start = new Date(meeting.started_at ?? '')
    // A start that can't be read as a date fails both comparisons, so its meeting is left out.
    // `until` itself belongs to the next block.
    return start >= page.start && start < until && matchesMeeting(searchQuery, meeting)
  })
}

function SavedUpcoming({ meetings, open }: Pick<ComingUpProps, 'meetings' | 'open'>) {
  // No list at all rather than an empty one, which a screen reader might still announce.
  if (!meetings.length) return null
  return (
    <ul className="saved-upcoming">
      {meetings.map(({ id, title, started_at }) => (
        <li key={id}>
          <button type="button" onClick={() => open(id)}>
            <Calendar aria-hidden />
            <span className="title">{title}</span>
            <span className="time">
              {dayText(started_at)} · {timeText(started_at)}
            </span>
            <ChevronRight aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  )
}
