import { Hono } from 'hono'
import type { CaptureMode } from '#common/records/calendar.ts'
import type { ServiceContext } from '../context.ts'
import { accountsOf } from './connectors.ts'
import { agendaOf } from './meeting-records.ts'
import { readBody, refuse, type SignedIn } from './requests.ts'

const modes: CaptureMode[] = ['bot', 'desktop', 'disabled']

export function calendar({ world }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  routes.get('/calendar-events', (request) => {
    const { connected, items } = agendaOf(request.var.account)
    const { start, end } = request.req.query()
    const from = start ? Date.parse(start) : Number.NEGATIVE_INFINITY
    const until = end ? Date.parse(end) : Number.POSITIVE_INFINITY
    if (Number.isNaN(from) || Number.isNaN(until)) refuse(422, 'start and end must be times.')
    const shown = items.filter(
      (event) => Date.parse(event.end ?? event.start) > from && Date.parse(event.start) < until,
    )
    return request.json({ connected, items: shown })
  })

  routes.patch('/calendar-join', async (request) => {
    const { account } = request.var
    const { event_id, mode } = await readBody(request)
    const event = agendaOf(account).items.find(({ id }) => id === event_id)
    if (!event) refuse(404, 'Event not found')
    const captureMode = modes.find((known) => known === mode) ?? refuse(422, 'mode is not valid.')
    Object.assign(event, { captureMode, joinEnabled: captureMode === 'bot' })
    world.announce(account.user.id, { type: 'calendar', entity: event.id })
    return request.json({ enabled: event.joinEnabled, captureMode })
  })

  routes.get('/calendar-accounts', (request) => {
    const items = accountsOf(request.var.account).filter(({ service_slug }) =>
      service_slug.includes('calendar'),
    )
    return request.json({ items })
  })

  return routes
}
