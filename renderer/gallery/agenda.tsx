/*
 * Shows the agenda in several states, with events placed relative to today so that the screens
 * don't age. One-line strings become calendar events; the later ones are registered with `pretend`
 * for the whole `ComingUp` screen, while the crowded screen passes the full list straight to
 * `AgendaDays`. The remaining screens show the loading state and the ways to connect a calendar.
 */
import type { ReactElement, ReactNode } from 'react'
import type { CalendarEvent, CaptureMode } from '#common/records/calendar.ts'
import { ColumnPage } from '#renderer/kit/column-page.tsx'
import { AgendaDays } from '#renderer/meetings/agenda/agenda-days.tsx'
import { agendaPage } from '#renderer/meetings/agenda/agenda-pages.ts'
import { dayAfter, dayKey } from '#renderer/meetings/agenda/calendar-time.ts'
import { AgendaLoading, ComingUp } from '#renderer/meetings/agenda/coming-up.tsx'
import { ConnectCalendar } from '#renderer/meetings/agenda/connect-calendar.tsx'
import { pretend } from './pretended-service.ts'

const nothing = () => {}
const today = dayAfter(new Date(), 0)

/** From "1 9:30-10:15 Weekly planning": so many days from today, the times, the title. */
function event(line: string, captureMode: CaptureMode = 'disabled', hasLink = true): CalendarEvent {
  // The example above gives days "1", start "9:30", end "10:15" and the rest as title. A line has
  // to fit this pattern: otherwise `days` is undefined and its number NaN.
  const [, days, start, end, title = ''] = /^(\d+) ([\d:]+)-([\d:]+) (.+)/.exec(line) ?? []
  const at = (time = '') => {
    const [hours = 0, minutes = 0] = time.split(':').map(Number)
    // The hours are set in local time and then written as UTC. `setHours` changes the date in
    // place, so `dayAfter` must return a new one for `today` to stay as it is.
    const moment = dayAfter(today, Number(days))
    moment.setHours(hours, minutes)
    return moment.toISOString()
  }
  // The whole line serves as id, so no two lines may be alike.
  return {
    id: line,
    title,
    start: at(start),
    end: at(end),
    allDay: false,
    captureMode,
    joinEnabled: captureMode === 'bot',
    ...(hasLink && { meetingUrl: 'https://meet.google.com/abc-defg-hij' }),
  }
}

const events = [
  event('0 9:30-10:15 Weekly planning', 'bot'),
  event('0 11:00-11:30 Coffee with Maya', 'desktop'),
  event(
    '0 14:00-14:45 Quarterly business review with Marlowe Books, The Reading Room and everybody from the shops',
    'bot',
  ),
  event('0 15:00-15:30 Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft'),
  event('0 16:30-17:15 Interview: Jonas Weber', 'bot'),
  event('1 10:00-11:00 Design review', 'bot'),
  event('1 17:30-18:00 Dentist', 'disabled', false),
  event('2 13:00-14:30 Board call', 'bot'),
]
// Leaves out the first five, which are today's; tomorrow's two and the one after them remain. A
// new event for today above them would shift this cut.
pretend('/calendar-events', { connected: true, items: events.slice(5) })

const saved = [
  {
    id: 'photos',
    title: 'Photo day at the Cambridge shop',
    started_at: dayAfter(today, 1).toISOString(),
  },
]

const page = (content: ReactNode) => (
  <ColumnPage label="Meetings" className="">
    {content}
  </ColumnPage>
)

/**
 * Gives single parts the section class to stand in, where `screen` renders the whole `ComingUp`.
 */
const piece = (content: ReactNode) => page(<section className="coming-up">{content}</section>)

const screen = (searchQuery?: string) =>
  page(<ComingUp searchQuery={searchQuery} meetings={saved} open={nothing} openEvent={nothing} />)

const view = { now: today, searchQuery: '', isPhone: false }

/**
 * "Lisbon" occurs in no title above, which is what makes that search come up empty.
 */
export const agendaScreens: Record<string, ReactElement> = {
  agenda: screen(),
  'agenda-nothing-found': screen('Lisbon'),
  'agenda-crowded': piece(
    <AgendaDays
      page={agendaPage(0, events, view)}
      now={today}
      expanded={new Set([dayKey(today)])}
      toggle={nothing}
      openEvent={nothing}
    />,
  ),
  'agenda-loading': piece(<AgendaLoading />),
  'agenda-connect-calendar': piece(
    <>
      <ConnectCalendar connecting={null} />
      <ConnectCalendar connecting={{ opening: 'googlecalendar' }} />
      <ConnectCalendar connecting={{ url: 'https://calendar.example' }} />
    </>,
  ),
}
