import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { apps } from './app-catalogue.ts'
import { documentOf, readBody, refuse, requireBot, requireText, type SignedIn } from './requests.ts'

export type ConnectedAccount = {
  id: string
  status: string
  service_slug: string
  user_info: { email?: string; name?: string }
}

export type TriggerRoute = {
  service: string
  connected_account_id: string
  enabled: boolean
  recipients: { bot_id: string }[]
  status: string
}

export const accountsOf = (account: Account) => documentOf<ConnectedAccount[]>(account, '/accounts', () => [])
export const triggersOf = (account: Account) => documentOf<TriggerRoute[]>(account, '/triggers', () => [])

/** The outside apps of a user: the catalogue, the connected accounts and what those accounts notify bots of. */
export function connectors({ world, addresses, authorizations }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  const catalogueFor = (account: Account) => {
    const connected = new Set(accountsOf(account).map(({ service_slug }) => service_slug))
    return apps.map((app) => ({ ...app, is_connected: connected.has(app.slug) }))
  }

  routes.get('/plugins', (request) => {
    const all = catalogueFor(request.var.account)
    const { search = '', connected, category } = request.req.query()
    const connectedApps = all.filter(({ is_connected }) => is_connected)
    const counts = { connected_count: connectedApps.length, connected_preview: connectedApps.slice(0, 3) }
    const word = search.trim().toLowerCase()
    if (!word && connected !== 'true' && !category) {
      const groups = [...new Set(all.map((app) => app.category))].map((name) => {
        const items = all.filter((app) => app.category === name)
        return { name, total: items.length, items: items.slice(0, 6) }
      })
      return request.json({ groups, items: [], ...counts })
    }
    const items = (connected === 'true' ? connectedApps : all).filter(
      (app) =>
        (!category || app.category === category) &&
        `${app.slug} ${app.name} ${app.description}`.toLowerCase().includes(word),
    )
    return request.json({ items, ...counts })
  })

  routes.get('/plugins/:slug/tools', (request) => request.json([]))

  routes.post('/plugins/:slug/connect', async (request) => {
    const { account } = request.var
    const { callback_url } = await readBody(request)
    // A connector of the meetings settings is the same app under a name of its own.
    const slug = request.req.param('slug').replace(/-meetings$/, '')
    if (!apps.some((app) => app.slug === slug)) refuse(404, 'App not found')
    const known = accountsOf(account).find(({ service_slug }) => service_slug === slug)
    const connection: ConnectedAccount = known ?? {
      id: randomUUID(),
      status: 'ACTIVE',
      service_slug: slug,
      user_info: { email: account.user.email },
    }
    const connect = () => {
      if (!accountsOf(account).includes(connection)) accountsOf(account).push(connection)
      world.announce(account.user.id, { type: 'connectors', entity: connection.id })
    }
    if (!known && slug !== request.req.param('slug')) {
      const state = randomUUID()
      authorizations.set(state, { connect, returnTo: typeof callback_url === 'string' ? callback_url : '' })
      const url = `${addresses.webAppUrl}/connect-calendar?state=${state}`
      return request.json({ connected: false, url, connection_id: connection.id })
    }
    connect()
    return request.json({ connected: true, connection_id: connection.id })
  })

  routes.get('/accounts', (request) => request.json({ items: accountsOf(request.var.account) }))
  routes.delete('/accounts/:id', (request) => {
    const { account } = request.var
    const id = request.req.param('id')
    const keep = <Row>(path: string, rows: Row[], stays: (row: Row) => boolean) =>
      account.documents.set(path, rows.filter(stays))
    keep('/accounts', accountsOf(account), (connection) => connection.id !== id)
    keep('/triggers', triggersOf(account), (trigger) => trigger.connected_account_id !== id)
    world.announce(account.user.id, { type: 'connectors', operation: 'DELETE', entity: id })
    return request.json({})
  })

  routes.get('/triggers', (request) => request.json(triggersOf(request.var.account)))
  routes.patch('/bots/:bot/inbound', async (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const { enabled, ...body } = await readBody(request)
    const service = requireText(body.service, 'service', 100)
    const connection = accountsOf(account).find(({ id }) => id === body.connected_account_id)
    if (!connection) refuse(404, 'Account not found')
    const all = triggersOf(account)
    let trigger = all.find((row) => row.service === service && row.connected_account_id === connection.id)
    if (!trigger) {
      trigger = {
        service,
        connected_account_id: connection.id,
        enabled: false,
        recipients: [],
        status: 'active',
      }
      all.push(trigger)
    }
    const others = trigger.recipients.filter(({ bot_id }) => bot_id !== bot.id)
    trigger.recipients = enabled === true ? [...others, { bot_id: bot.id }] : others
    trigger.enabled = trigger.recipients.length > 0
    world.announce(account.user.id, { type: 'connectors', entity: connection.id, bot: bot.id })
    return request.json(trigger)
  })

  return routes
}
