import { Hono } from 'hono'
import type { LiveChatMessage } from '#bridge/records/live-meeting.ts'
import { liveMeetingContent, splitLiveMeetingReference } from '#common/message-text/meeting-links.ts'
import type { ServiceContext } from '../context.ts'
import { type LiveRecord, liveRecordOf } from '../live-meetings/live-record.ts'
import { relayPath } from '../live-meetings/relay-server.ts'
import { readSnapshot } from '../live-meetings/transcript-snapshot.ts'
import { agentsOf } from '../runtime/agents.ts'
import { takeMessage } from '../runtime/incoming-message.ts'
import type { Account } from '../world.ts'
import { requireMeeting } from './meeting-records.ts'
import { readBody, refuse, type SignedIn } from './requests.ts'

/** Meetings while they are recorded: their transcription, and what bots are asked about them. */
export function liveMeetings(context: ServiceContext) {
  const agents = agentsOf(context)
  const routes = new Hono<SignedIn>()

  routes.get('/recordings/live-capability', (request) => request.json({ enabled: true }))

  routes.post('/recordings/:id/live', (request) => {
    const { account } = request.var
    const { bot: bot_id } = liveRecordOf(account, requireMeeting(account, request.req.param('id')).id)
    const bot = account.bots.find(({ id }) => id === bot_id) ?? refuse(409, 'This account has no bot.')
    const relay_url = context.addresses.supabaseUrl.replace(/^http/, 'ws') + relayPath
    return request.json({ bot_id, bot_name: bot.name, relay_url })
  })

  // A question about a meeting in progress is a message to the bot that names the meeting.
  routes.post('/recordings/:id/live-question', async (request) => {
    const { account } = request.var
    const { id, title, source = 'desktop' } = requireMeeting(account, request.req.param('id'))
    const record = liveRecordOf(account, id)
    const body = await readBody(request)
    // The overlay leaves the bot to the service.
    const bot = typeof body.bot_id === 'string' ? body.bot_id : record.bot
    const asked = typeof body.content === 'string' ? splitLiveMeetingReference(body.content).content : ''
    const { text } = Object(body.transcript_snapshot)
    record.read[bot] = { ...record.read[bot], ...readSnapshot(String(text ?? '')) }
    const platform = typeof body.meeting_platform === 'string' ? body.meeting_platform : source
    const content = liveMeetingContent({ id, title, source: platform }, asked)
    const accepted = takeMessage(context, account, bot, { ...body, content })
    const known = record.questions.some(({ request }) => request === body.request_id)
    if (!known) record.questions.push({ request: String(body.request_id), bot })
    return request.json(accepted)
  })

  routes.get('/recordings/:id/live-chat', (request) => {
    const { account } = request.var
    const record = liveRecordOf(account, requireMeeting(account, request.req.param('id')).id)
    const runs = record.questions
      .map(({ request, bot }) => agents.submission(account, bot, request)?.run_id)
      .flatMap((id) => (account.runs.get(record.bot) ?? []).filter((run) => run.id === id))
      .filter(({ status }) => status === 'queued' || status === 'running')
    return request.json({
      messages: chatOf(account, record),
      runs: runs.map(({ id, status }) => ({ id, status })),
    })
  })

  return routes
}

/** The questions to the meeting's bot, each with the answers that came before the next message. */
function chatOf(account: Account, { bot, questions }: LiveRecord) {
  let isAnswer = false
  return (account.messages.get(bot) ?? []).flatMap((message): LiveChatMessage[] => {
    const { id, request_id, role, created_at, data } = message
    if (role === 'user') isAnswer = questions.some(({ request }) => request === request_id)
    if (!isAnswer) return []
    const { content } = splitLiveMeetingReference(message.content)
    const isQuestion = role === 'user'
    return [
      {
        id: isQuestion ? `user:${request_id}` : id,
        role,
        content,
        attachments: data.attachments ?? [],
        created_at,
      },
    ]
  })
}
