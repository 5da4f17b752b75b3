import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { apps } from './app-catalogue.ts'
import { documentOf, readBody, refuse, type SignedIn } from './requests.ts'
import { removeTriggers } from './triggers.ts'

export type ConnectedAccount = {
  id: string
  status: string
  service_slug: string
  user_info: { email?: string; name?: string }
}

export const accountsOf = (account: Account) => documentOf<ConnectedAccount[]>(account, '/accounts', () => [])

/** The outside apps of a user: the catalogue and the connected accounts. */
export function connectors(context: ServiceContext) {
  const { world, addresses, authorizations } = context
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
  routes.delete('/accounts/:id', async (request) => {
    const { account } = request.var
    const id = request.req.param('id')
    await removeTriggers(context, account, id)
    const kept = accountsOf(account).filter((connection) => connection.id !== id)
    account.documents.set('/accounts', kept)
    world.announce(account.user.id, { type: 'connectors', operation: 'DELETE', entity: id })
    return request.json({})
  })

  return routes
}
