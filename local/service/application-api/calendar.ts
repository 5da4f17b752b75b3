/*
 * Serves the events of connected calendars, the way in which each is to be recorded, and the
 * calendar accounts themselves. Events count only while at least one calendar is active; otherwise
 * the list is empty and says that nothing is connected. Changes are written into the event itself
 * and then announced.
 */
import { Hono } from 'hono'
import type { CalendarEvent, CaptureMode } from '#common/records/calendar.ts'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { accountsOf } from './connected-accounts.ts'
import { eventsOf } from './meeting-records.ts'
import { readBody, refuse, type SignedIn } from './requests.ts'

const modes: CaptureMode[] = ['bot', 'desktop', 'disabled']

/**
 * Goes by the slug, which fits both "googlecalendar" and "microsoft-outlook-calendar". Accounts
 * whose connection isn't active are left out.
 */
const calendarsOf = (account: Account) =>
  accountsOf(account).filter(
    ({ service_slug, status }) => service_slug?.includes('calendar') && status === 'ACTIVE',
  )

export function calendar({ world }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  routes.get('/calendar-events', (request) => {
    const { account } = request.var
    const connected = calendarsOf(account).length > 0
    const { start, end } = request.req.query()
    const from = start ? Date.parse(start) : Number.NEGATIVE_INFINITY
    const until = end ? Date.parse(end) : Number.POSITIVE_INFINITY
    // Every comparison with NaN is false, so an unreadable time would otherwise look like an empty
    // calendar.
    if (Number.isNaN(from) || Number.isNaN(until)) refuse(422, 'start and end must be times.')
    // Takes events that overlap the range, not just those inside it. One from 9:00 to 10:00 is out
    // when the range starts at 10:00, but in when it starts at 9:30. Without an end, the start
    // counts as the end.
    const isWithin = ({ start, end }: CalendarEvent) =>
      Date.parse(end ?? start) > from && Date.parse(start) < until
    return request.json({ connected, items: connected ? eventsOf(account).filter(isWithin) : [] })
  })

  routes.patch('/calendar-join', async (request) => {
    const { account } = request.var
    const { event_id, mode } = await readBody(request)
    const event = eventsOf(account).find(({ id }) => id === event_id)
    if (!event) refuse(404, 'Event not found')
    const captureMode = modes.find((known) => known === mode) ?? refuse(422, 'mode is not valid.')
    // Both fields are set together, so that joinEnabled is true for "bot" alone.
    Object.assign(event, { captureMode, joinEnabled: captureMode === 'bot' })
    world.announce(account.user.id, { type: 'calendar', entity: event.id })
    return request.json({ enabled: event.joinEnabled, captureMode })
  })

  routes.get('/calendar-accounts', (request) => {
    return request.json({ items: calendarsOf(request.var.account) })
  })

  return routes
}
