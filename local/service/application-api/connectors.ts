/*
 * Lets a user browse the catalogue, connect outside apps and remove them again. Connecting takes
 * two steps: a request stores an unfinished account and an authorization under a random state, and
 * the page opened with that state later calls back to finish it. Finishing also settles the chat
 * messages that asked for the app and wakes their bots. The accounts are one stored list that gets
 * replaced on changes, so code that runs later must read it anew.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import type { ConnectedAccount, PluginCatalogPage } from '#common/records/connected-apps.ts'
import { reportFromApp } from '../app-minds.ts'
import type { ServiceContext } from '../context.ts'
import { agentsOf } from '../runtime/agents.ts'
import type { Account } from '../world.ts'
import { apps, type CatalogueApp, manyApps } from './app-catalogue.ts'
import { accountsOf, activeAccountOf } from './connected-accounts.ts'
import { readBody, refuse, type SignedIn } from './requests.ts'
import { removeTriggers } from './triggers.ts'

const pageSize = 40
const appsPerGroup = 6

/** The outside apps of a user: the catalogue and the connected accounts. */
export function connectors(context: ServiceContext) {
  const { world, addresses, authorizations } = context
  const routes = new Hono<SignedIn>()
  const catalogue = context.appCount ? manyApps(context.appCount) : apps

  // Makes a new object per user, because the catalogue entries are shared. Category and tools are
  // dropped from what is sent.
  const describe = (account: Account, { category, tools, ...app }: CatalogueApp) => ({
    ...app,
    is_connected: activeAccountOf(account, app.slug) !== undefined,
  })
  const find = (slug: string) => catalogue.find((app) => app.slug === slug) ?? refuse(404, 'App not found')

  routes.get('/plugins', (request) => {
    const { account } = request.var
    const { search = '', connected, category, cursor } = request.req.query()
    const all = catalogue.map((app) => ({ category: app.category, app: describe(account, app) }))
    // Counted before any search or category applies, so the count and the preview are the same in
    // each answer.
    const connectedApps = all.filter(({ app }) => app.is_connected)
    const page: PluginCatalogPage = {
      connected_count: connectedApps.length,
      connected_preview: connectedApps.slice(0, 3).map(({ app }) => app),
    }
    const word = search.trim().toLowerCase()
    // Without a filter the answer is an overview in groups, and a cursor has no effect. A Set
    // keeps the order of first appearance, so the groups follow the catalogue. Each total counts
    // the whole group, though only the first six apps are sent.
    if (!word && connected !== 'true' && !category) {
      page.groups = [...new Set(all.map(({ category }) => category))].map((name) => {
        const items = all.filter(({ category }) => category === name).map(({ app }) => app)
        return { name, total: items.length, items: items.slice(0, appsPerGroup) }
      })
      return request.json(page)
    }
    const found = (connected === 'true' ? connectedApps : all)
      .filter(
        ({ category: own, app }) =>
          (!category || own === category) &&
          `${app.slug} ${app.name} ${app.description}`.toLowerCase().includes(word),
      )
      .map(({ app }) => app)
    const from = Number(cursor || 0)
    // A missing cursor becomes 0 and "40" becomes 40, while "abc" turns into NaN and is refused,
    // as are fractions and negative numbers.
    if (!Number.isInteger(from) || from < 0) refuse(422, 'cursor is not valid.')
    const until = from + (context.appCount ?? pageSize)
    page.items = found.slice(from, until)
    // The cursor is the position where the next page starts. With 19 apps found and a page of 40,
    // until is 40 and null ends the list.
    page.next_cursor = until < found.length ? String(until) : null
    return request.json(page)
  })

  routes.get('/plugins/:slug/tools', (request) => {
    const word = (request.req.query('search') ?? '').trim().toLowerCase()
    const { tools } = find(request.req.param('slug'))
    // Searches name, label and description as one text. An empty word is part of every text, so
    // without a search all tools are returned.
    return request.json(tools.filter((tool) => Object.values(tool).join(' ').toLowerCase().includes(word)))
  })

  routes.post('/plugins/:slug/connect', async (request) => {
    const { account } = request.var
    const { callback_url, bot_id } = await readBody(request)
    // A connector of the meetings settings is the same app under a name of its own.
    const wanted = request.req.param('slug')
    // "googlecalendar-meetings" finds "googlecalendar". The wanted name is kept, since it later
    // decides on a second account and on the page to open.
    const { slug, name, is_no_auth, supports_multiple_accounts } = find(wanted.replace(/-meetings$/, ''))
    if (is_no_auth) return request.json({ connected: true })
    const known = activeAccountOf(account, slug)
    // Only who looks at the app's own page may mean a second account.
    if (known && (bot_id || wanted !== slug || !supports_multiple_accounts)) {
      // No new authorization follows here, so messages still asking for this app have to be
      // settled now.
      tellBots(account, slug, known.id)
      return request.json({ connected: true, connection_id: known.id })
    }
    // Stored before the user has agreed, so that its id can be returned and it can still be
    // removed meanwhile. It doesn't count as connected until its status is "ACTIVE".
    const connection: ConnectedAccount = { id: randomUUID(), status: 'INITIATED', service_slug: slug }
    accountsOf(account).push(connection)
    const state = randomUUID()
    authorizations.set(state, {
      app: name,
      suggestion: freeAddress(account, slug),
      returnTo: typeof callback_url === 'string' ? callback_url : '',
      connect(email) {
        // Read again here, since the list may have been replaced between the request and this
        // call.
        const accounts = accountsOf(account)
        // Removed in the app while this page was open.
        if (!accounts.includes(connection)) return false
        Object.assign(connection, { status: 'ACTIVE', user_info: { email } })
        // The same account again replaces what had expired.
        const kept = accounts.filter(
          (other) => other === connection || other.service_slug !== slug || other.user_info?.email !== email,
        )
        account.documents.set('/accounts', kept)
        tellBots(account, slug, connection.id)
        world.announce(account.user.id, {
          type: 'connectors',
          entity: connection.id,
          bot: typeof bot_id === 'string' ? bot_id : undefined,
        })
        return true
      },
    })
    const page = wanted === slug ? 'connect-app' : 'connect-calendar'
    const url = `${addresses.webAppUrl}/${page}?state=${state}`
    return request.json({ connected: false, url, connection_id: connection.id })
  })

  /** The messages that asked for this app say that it is there, and their bots go on. */
  function tellBots(account: Account, slug: string, connection: string) {
    // Goes through all bots of the account, because more than one may have asked for the same app.
    for (const [bot, messages] of account.messages) {
      const asking = messages.filter(
        ({ kind, data }) => kind === 'connection' && data.toolkit === slug && !data.connected,
      )
      for (const { id, data } of asking) {
        // Marking the message also keeps later calls from finding it, so it is neither announced
        // nor answered twice.
        Object.assign(data, { connected: true, connection_id: connection })
        world.announce(account.user.id, { type: 'messages', entity: id, bot })
      }
      const { name } = find(slug)
      // Wakes a bot once, however many of its messages asked, and leaves bots that didn't ask
      // alone.
      if (asking.length)
        agentsOf(context).wake(account, bot, `${name} is connected.`, (work) => reportFromApp(work, name))
    }
  }

  routes.get('/accounts', (request) => request.json({ items: accountsOf(request.var.account) }))
  routes.delete('/accounts/:id', async (request) => {
    const { account } = request.var
    const id = request.req.param('id')
    if (!accountsOf(account).some((connection) => connection.id === id)) refuse(404, 'Account not found')
    // Triggers go first, while their account is still in the list. The list is read again
    // afterwards because it may have changed during the wait.
    await removeTriggers(context, account, id)
    const kept = accountsOf(account).filter((connection) => connection.id !== id)
    account.documents.set('/accounts', kept)
    world.announce(account.user.id, { type: 'connectors', operation: 'DELETE', entity: id })
    return request.json({})
  })

  return routes
}

/** The user's own address first, then others that people have: a second account is never the first one again. */
function freeAddress(account: Account, slug: string) {
  // Includes connections that were begun but not finished. These have no address yet, so they
  // block none, but they do add to the length used below.
  const used = accountsOf(account)
    .filter(({ service_slug }) => service_slug === slug)
    .map(({ user_info }) => user_info?.email)
  const [name, domain] = account.user.email.split('@')
  const addresses = [account.user.email, `${name}.team@${domain}`, `${name}.private@example.org`]
  // When all three are taken, the number of accounts makes a further one: with three in use, the
  // part before the "@" ends in ".3".
  return addresses.find((address) => !used.includes(address)) ?? `${name}.${used.length}@${domain}`
}
