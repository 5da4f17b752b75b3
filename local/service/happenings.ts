/*
 * Serves a page of forms and carries out what they post. Reading the page draws a form for each
 * connection that has trigger services, over all accounts of the world, and adds the browser
 * accidents below. Posting looks up the account that has the connection, fires a trigger or
 * switches the refusal of changes, and redirects to the page, which then shows the new state.
 * Refusals are kept in the set that refusingAccounts gives for an account, not here.
 */
import { Hono } from 'hono'
import { html } from 'hono/html'
import { HTTPException } from 'hono/http-exception'
import { accountsOf } from './application-api/connected-accounts.ts'
import { fireTrigger, refusingAccounts, triggerServicesOf } from './application-api/triggers.ts'
import { browserAccidents, createBrowserAccidents } from './browsers/browser-accidents.ts'
import type { ServiceContext } from './context.ts'
import { page } from './web-app.ts'
import type { Account } from './world.ts'

/**
 * Button labels by trigger service. The lookup has no fallback, so a service that
 * triggerServicesOf can return needs its entry here.
 */
const names: Record<string, string> = {
  gmail: 'A new e-mail arrives',
  outlook: 'A new e-mail arrives',
  'google-calendar': 'An event changes',
  'outlook-calendar': 'An event changes',
}

/** A page that lets something happen in the connected accounts and the bots' browsers of everybody here. */
export function createHappenings(context: ServiceContext) {
  const routes = new Hono()

  routes.get('/happenings', (request) => {
    const accounts = [...context.world.accounts.values()]
    const content = html`${accounts.flatMap(connectedAccounts)}${browserAccidents(context)}`
    return request.html(page({ title: 'Let something happen', content }))
  })

  routes.post('/happenings', async (request) => {
    const form = new URLSearchParams(await request.req.text())
    // A browser sends only the button that was pressed, besides the hidden connection. So either
    // service or refuses is null.
    const [connection, service, refuses] = ['connection', 'service', 'refuses'].map((name) => form.get(name))
    const account = [...context.world.accounts.values()].find((account) =>
      accountsOf(account).some(({ id }) => id === connection),
    )
    if (!account || !connection) throw new HTTPException(404, { message: 'Account not found' })
    if (service) fireTrigger(context, account, service, connection)
    // Null, which a service button leaves here, must change nothing: that is why both texts are
    // compared and there is no plain else.
    if (refuses === 'true') refusingAccounts(account).add(connection)
    if (refuses === 'false') refusingAccounts(account).delete(connection)
    // After a 303 the browser fetches the page with GET, so reloading it doesn't fire the trigger
    // again.
    return request.redirect('/happenings', 303)
  })

  return routes.route('/', createBrowserAccidents(context))
}

function connectedAccounts(account: Account) {
  return accountsOf(account)
    .filter((connection) => triggerServicesOf(connection).length > 0)
    .map((connection) => {
      // The button carries the opposite of the present state: a connection that refuses now gets
      // the value "false", which takes it out of the set.
      const refuses = refusingAccounts(account).has(connection.id)
      return html`<form method="post">
        <p>${connection.user_info?.email} · ${connection.service_slug}</p>
        <input type="hidden" name="connection" value="${connection.id}">
        ${triggerServicesOf(connection).map(
          (service) =>
            html`<button class="button" name="service" value="${service}">${names[service]}</button> `,
        )}
        <button class="button" name="refuses" value="${String(!refuses)}">
          ${refuses ? 'Accept changes again' : 'Refuse changes'}
        </button>
      </form>`
    })
}
