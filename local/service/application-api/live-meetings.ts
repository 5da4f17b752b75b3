import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import { findLiveRecord, liveRecordOf } from '../live-meetings/live-record.ts'
import { relayPath } from '../live-meetings/relay-server.ts'
import { meetingsOf } from './meeting-records.ts'
import { refuse, type SignedIn } from './requests.ts'

/** Meetings while they are recorded: their transcription, and what their bot is asked. */
export function liveMeetings({ addresses }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  routes.get('/recordings/live-capability', (request) => request.json({ enabled: true }))

  routes.post('/recordings/:id/live', (request) => {
    const { account } = request.var
    const id = request.req.param('id')
    if (!meetingsOf(account).some((meeting) => meeting.id === id)) refuse(404, 'Meeting not found')
    const { bot } = findLiveRecord(account, id) ?? liveRecordOf(account, id)
    const { name } = account.bots.find((one) => one.id === bot) ?? refuse(409, 'This account has no bot.')
    const relay_url = addresses.supabaseUrl.replace(/^http/, 'ws') + relayPath
    return request.json({ bot_id: bot, bot_name: name, relay_url })
  })

  return routes
}
