/*
 * Offers the agent runtime over HTTP: clients send messages, look up runs and follow them as
 * server-sent events. Every request first passes the middleware that sets the account, and the
 * handlers look things up within that account only. The state of runs and threads lives in
 * `agents`, shared by all callers with the same context; the routes read its event logs and turn
 * them into streams. Attachments take their own path, through the account's files.
 */
import { type Context, Hono } from 'hono'
import { streamSSE } from 'hono/streaming'
import { readBody, refuse, requireBot } from './application-api/requests.ts'
import type { ServiceContext } from './context.ts'
import { refreshAttachments } from './conversations.ts'
import { agentsOf } from './runtime/agents.ts'
import type { EventLog } from './runtime/event-log.ts'
import { takeMessage } from './runtime/incoming-message.ts'
import { attachmentOf } from './stored-files.ts'
import { describedFile } from './uploads.ts'
import type { Account } from './world.ts'

/** Takes messages to bots and streams what the bots do, in the framing of the run API's public client. */
export function createRuntime(context: ServiceContext) {
  const { authenticate, closing } = context
  const agents = agentsOf(context)
  const routes = new Hono<{ Variables: { account: Account } }>()
  routes.use(async (request, next) => {
    request.set('account', authenticate(request.req.raw))
    await next()
  })

  // `skipped` is the number of events at the start of the log that the client doesn't need.
  const stream = <Event>(request: Context, name: string, log: EventLog<Event>, skipped: number) =>
    streamSSE(request, async (output) => {
      const gone = new AbortController()
      output.onAbort(() => gone.abort())
      // Reading ends when the client leaves or the service closes. Without the second signal an
      // idle stream could outlast the service.
      const over = AbortSignal.any([gone.signal, closing])
      for await (const { number, event } of log.read(skipped, over)) {
        // The number goes out as "12-0", the form that comes back in `Last-Event-ID` when a client
        // reconnects.
        await output.writeSSE({ id: `${number}-0`, event: name, data: JSON.stringify(event) })
      }
    })

  routes.post('/v2/bots/:bot/messages', async (request) => {
    const body = await readBody(request)
    return request.json(takeMessage(context, request.var.account, request.req.param('bot'), body))
  })

  routes.get('/v2/bots/:bot/submissions/:request', (request) => {
    const { bot, request: id } = request.req.param()
    // An unknown submission is an ordinary answer, not a 404: a client can ask whether its message
    // got through before sending it again.
    return request.json(agents.submission(request.var.account, bot, id) ?? { accepted: false })
  })

  routes.get('/v2/bots/:bot/runs', (request) => {
    const bot = requireBot(request.var.account, request.req.param('bot'))
    return request.json(request.var.account.runs.get(bot.id) ?? [])
  })

  routes.get('/runs/:run', (request) => {
    const { account } = request.var
    // The address names no bot, so the runs of all the account's bots are searched and the bot's
    // id is added to the answer.
    for (const [bot_id, runs] of account.runs) {
      const run = runs.find(({ id }) => id === request.req.param('run'))
      if (run) return request.json({ bot_id, ...run })
    }
    return refuse(404, 'Run not found')
  })

  routes.get('/v2/activity/threads', (request) => request.json(agents.busyThreads(request.var.account)))

  routes.get('/v2/activity/threads/:thread/stream', (request) => {
    const thread = agents.thread(request.var.account, request.req.param('thread'))
    if (!thread) refuse(404, 'Thread not found')
    // Only the latest state matters to a new client: with five entries in the log four are
    // skipped, and the stream begins with the fifth. The log is never empty, because a thread gets
    // its first state when it is made.
    return stream(request, 'values', thread.log, thread.log.length - 1)
  })

  // Clients join a main run below the root or /v2 and a worker's below /v2/activity.
  for (const base of ['', '/v2', '/v2/activity']) {
    routes.get(`${base}/threads/:thread/runs/:run/stream`, (request) => {
      const { thread, run } = request.req.param()
      const state = agents.run(request.var.account, run)
      // The run is found by either of its ids, but it must also belong to the thread in the
      // address.
      if (state?.run.agent_thread_id !== thread) refuse(404, 'Run not found')
      // "12-0" is the last event that the client has; "0-0" asks for all of them.
      const last = Number.parseInt(request.req.header('Last-Event-ID') ?? '0', 10)
      // `parseInt` reads "12-0" as 12, so the stream goes on with the thirteenth event. Unreadable
      // text gives NaN, which becomes 0, and negative numbers are raised to 0: both send
      // everything.
      return stream(request, 'custom', state.log, Math.max(0, last || 0))
    })
  }

  const attachment = '/v2/bots/:bot/attachments/:attachment'

  routes.post(`${attachment}/preview`, async (request) => {
    const { account } = request.var
    const file = describedFile(account, request.req.param(), request.req.query())
    const bytes = new Uint8Array(await request.req.arrayBuffer())
    file.preview = { bytes, mimeType: request.req.header('Content-Type') ?? 'image/jpeg' }
    // Keeps the description together with its preview under the file's id, where `finish` looks it
    // up.
    account.files.set(file.id, file)
    return request.json(attachmentOf(account, file))
  })

  routes.get(attachment, (request) => {
    const { account } = request.var
    return request.json(
      attachmentOf(account, describedFile(account, request.req.param(), request.req.query())),
    )
  })

  routes.post(`${attachment}/finish`, (request) => {
    const { account } = request.var
    const file = account.files.get(request.req.param('attachment'))
    // The file must belong to the bot in the address; otherwise the answer is the same as for an
    // unknown file.
    if (!file || file.bot !== request.req.param('bot')) refuse(404, 'File not found')
    // A described file may still lack its bytes. That is a conflict, not a missing file, and the
    // client can try again later.
    if (!file.bytes) refuse(409, 'The file has not arrived yet.')
    refreshAttachments(context, account, file)
    return request.json(attachmentOf(account, file))
  })

  return routes
}
