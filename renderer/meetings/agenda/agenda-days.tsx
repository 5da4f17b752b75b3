/*
 * Draws a page of the agenda as one section per day, each with its date and a list of events or a
 * sentence in their place. Nothing is kept here: the current time, the search state and the set of
 * expanded days come from the caller and pass through each `Day`, and a press on "Show all" only
 * reports the day's key back. How many events a folded day shows was decided in `agendaPage`,
 * whose height calculation relies on the same limit. A click on an event opens its link, or else
 * hands the event to the caller.
 */
import { ChevronDown, ChevronRight, ChevronUp } from 'lucide-react'
import { useId } from 'react'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { inLocale } from '#renderer/kit/dates.ts'
import { meetings } from '../meetings.ts'
import type { AgendaDay, AgendaPage } from './agenda-pages.ts'
import { dayKey, time } from './calendar-time.ts'
import { CaptureChoice, JoinSwitch } from './capture-choice.tsx'
import './agenda-days.css'

type DaysView = {
  now: Date
  isSearching?: boolean
  /** The days that show all their events, by `dayKey`. */
  expanded: ReadonlySet<string>
  /**
   * Takes the same `dayKey` string that `expanded` holds; a key in another form would never match.
   */
  toggle: (day: string) => void
  openEvent: (event: CalendarEvent) => void
}

type AgendaDaysProps = DaysView & {
  page: AgendaPage
  /** The side that it comes from: 1 for the end, -1 for the beginning. */
  from?: number
}

/** One page of days. All share the width of their date column, so that titles stand in one line. */
export function AgendaDays({ page, from = 0, ...view }: AgendaDaysProps) {
  // The custom property gives the stylesheet a signed distance: 12px for a page from the end,
  // -12px for one from the beginning, 0px when no side is given.
  return (
    <div className="agenda-days" style={{ '--from': `${from * 12}px` }}>
      {page.days.map((day) => (
        <Day key={dayKey(day.date)} day={day} hasOthers={page.hasEvents} {...view} />
      ))}
    </div>
  )
}

/**
 * `hasOthers` speaks of the whole page, not of this day; it only matters for the wording when the
 * day is empty.
 */
function Day({ day, hasOthers, ...view }: { day: AgendaDay; hasOthers: boolean } & DaysView) {
  const { now, isSearching = false, expanded, toggle, openEvent } = view
  const { date, isToday, events, limit } = day
  const list = useId()
  const key = dayKey(date)
  const isExpanded = expanded.has(key)
  const Chevron = isExpanded ? ChevronUp : ChevronDown
  // Today on the desktop has a limit of 3: with five events it lists three and offers "Show all
  // 5", with exactly three there is no button. A search lists all matches and drops the button,
  // whatever `expanded` says.
  return (
    <section className={isToday ? 'agenda-day today' : 'agenda-day'}>
      <div className="agenda-date">
        <h3>
          <span className="number">{date.getDate()}</span>
          <span className="month">{inLocale(date, { month: 'long' })}</span>
          <span className="weekday">{isToday ? t('Today') : inLocale(date, { weekday: 'short' })}</span>
        </h3>
        {!isSearching && events.length > limit && (
          <button type="button" aria-expanded={isExpanded} aria-controls={list} onClick={() => toggle(key)}>
            {isExpanded ? t('Show less') : t('Show all {{v0}}', { v0: events.length })}
            <Chevron aria-hidden />
          </button>
        )}
      </div>
      {events.length ? (
        <ul id={list}>
          {(isExpanded || isSearching ? events : events.slice(0, limit)).map((event) => (
            <AgendaEvent key={event.id} event={event} now={now} openEvent={openEvent} />
          ))}
        </ul>
      ) : (
        <p>{emptyText(isSearching, isToday, hasOthers)}</p>
      )}
    </section>
  )
}

/**
 * The order decides: a search without matches says so even for today, and today has its own
 * sentence whether or not later days have events.
 */
function emptyText(isSearching: boolean, isToday: boolean, hasOthers: boolean) {
  if (isSearching) return t('No matches found.')
  if (isToday) return t('No meetings today')
  return hasOthers ? t('No upcoming meetings this day') : t('No upcoming meetings this week')
}

type EventProps = { event: CalendarEvent } & Pick<DaysView, 'now' | 'openEvent'>

function AgendaEvent({ event, now, openEvent }: EventProps) {
  const isPhone = usePhoneLayout()
  const { title, start, end, meetingUrl, eventUrl } = event
  // A meeting link goes before a calendar link, and an empty string counts as none. The tooltip
  // below makes the same choice in the same order, so change both together, or it would announce
  // something other than what the click does.
  const link = meetingUrl || eventUrl
  const action = meetingUrl
    ? t('Open meeting link')
    : eventUrl
      ? t('Open calendar event')
      : t('View meeting details')
  return (
    <li className="agenda-event">
      <button
        type="button"
        title={action}
        data-row={event.id}
        onClick={() => (link ? void meetings().agenda.openLink(link) : openEvent(event))}
      >
        <span className="title" title={title}>
          {title}
        </span>
        {isPhone && <ChevronRight aria-hidden />}
        <span className="time">{end ? `${time(start)} – ${time(end)}` : time(start)}</span>
      </button>
      {isPhone ? <JoinSwitch event={event} /> : <CaptureChoice event={event} now={now} />}
    </li>
  )
}
