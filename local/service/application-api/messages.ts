import { createHash } from 'node:crypto'
import { Hono } from 'hono'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import type { ExchangeMessage } from '#common/records/exchange-message.ts'
import type { ServiceContext } from '../context.ts'
import { saveMessage } from '../conversations.ts'
import { agentsOf } from '../runtime/agents.ts'
import type { Account } from '../world.ts'
import {
  documentOf,
  pageOf,
  readBody,
  refuse,
  requireBot,
  requireId,
  requireText,
  type SignedIn,
} from './requests.ts'

const pageSize = 50

/** Both bots of an exchange see the same messages. */
export const exchangePath = (bot: string, peer: string) => `/exchanges/${[bot, peer].sort().join('/')}`

function readHistory(
  messages: ChatMessage[],
  query: Record<string, string | undefined>,
): ChatPage | ChatMessage[] {
  const indexOf = (id: string) => {
    const index = messages.findIndex((message) => message.id === id)
    return index < 0 ? refuse(404, 'Message not found') : index
  }
  if (query.around) {
    const middle = indexOf(query.around)
    return messages.slice(Math.max(0, middle - pageSize / 2), middle + pageSize / 2)
  }
  const end = query.before ? indexOf(query.before) : messages.length
  const limit = Number(query.limit ?? pageSize)
  if (!Number.isInteger(limit) || limit < 1 || limit > 100) refuse(422, 'limit must be between 1 and 100.')
  const start = Math.max(0, end - limit)
  const shown = messages.slice(start, end)
  return query.page === 'true' ? { messages: shown, has_more: start > 0 } : shown
}

export function messages(context: ServiceContext) {
  const routes = new Hono<SignedIn>()
  const historyOf = (account: Account, bot: string | undefined) =>
    account.messages.get(requireBot(account, bot).id) ?? []

  routes.get('/bots/:bot/messages', (request) => {
    const query = request.req.query()
    const data = readHistory(historyOf(request.var.account, request.req.param('bot')), query)
    if (query.conditional !== 'true') return request.json(data)
    const revision = createHash('sha256').update(JSON.stringify(data)).digest('base64url')
    return request.json(
      revision === query.revision
        ? { _history: 1, revision, unchanged: true }
        : { _history: 1, revision, data },
    )
  })

  routes.patch('/bots/:bot/messages/:message/reaction', async (request) => {
    const { account } = request.var
    const bot = request.req.param('bot')
    const message = historyOf(account, bot).find(({ id }) => id === request.req.param('message'))
    if (!message) refuse(404, 'Message not found')
    const { emoji } = await readBody(request)
    const reaction = emoji === null ? null : requireText(emoji, 'emoji', 32)
    return request.json(
      saveMessage(context, account, bot, { ...message, data: { ...message.data, reaction } }),
    )
  })

  routes.get('/bots/:bot/files', (request) => {
    const carriers = historyOf(request.var.account, request.req.param('bot'))
      .filter(({ kind, data }) => kind === 'file' || data.attachments?.length)
      .reverse()
    const shown = pageOf(carriers, request, pageSize)
    const next = Number(request.req.query('offset') ?? 0) + shown.length
    return request.json({ messages: shown, next_offset: next < carriers.length ? next : null })
  })

  routes.get('/bots/:bot/exchanges/:peer', (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const all = documentOf<ExchangeMessage[]>(
      account,
      exchangePath(bot.id, request.req.param('peer')),
      () => [],
    )
    const before = request.req.query('before')
    const end = before ? all.findIndex(({ id }) => id === before) : all.length
    if (end < 0) refuse(404, 'Message not found')
    const start = Math.max(0, end - pageSize)
    return request.json({ messages: all.slice(start, end), older_cursor: start > 0 ? all[start]?.id : null })
  })

  routes.post('/bots/:bot/browser-handoffs/:handoff', async (request) => {
    const { account } = request.var
    const bot = request.req.param('bot')
    const handoff = request.req.param('handoff')
    const message = historyOf(account, bot).find(({ data }) => data.handoff_id === handoff)
    if (!message) refuse(404, 'This request is no longer open.')
    const { status } = await readBody(request)
    if (status !== 'done' && status !== 'skipped') refuse(422, 'status must be "done" or "skipped".')
    // Several screens can answer: the first answer counts, and the bot goes on once.
    if (message.data.status !== 'pending') return request.json({ status: message.data.status })
    const answered: ChatMessage = { ...message, data: { ...message.data, status } }
    saveMessage(context, account, bot, answered)
    agentsOf(context).carryOn(account, bot, answered)
    return request.json({ status })
  })

  routes.post('/bots/:bot/browser-done', async (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const requestId = requireId((await readBody(request)).request_id, 'request_id')
    agentsOf(context).submit(account, bot.id, { request_id: requestId, content: 'I’m done in the browser.' })
    return request.json({})
  })

  return routes
}
