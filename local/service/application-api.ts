/*
 * Joins the routers of the single areas into one, behind a shared step that finds the account of
 * each request. That step stores the account on the request, and the areas read it from there
 * instead of authenticating again. Hono runs handlers in the order in which they were added, so
 * the shared step has to come before the areas.
 */
import { Hono } from 'hono'
import { isBeingDeleted } from './account-deletion.ts'
import { account } from './application-api/account.ts'
import { bots } from './application-api/bots.ts'
import { calendar } from './application-api/calendar.ts'
import { connectors } from './application-api/connectors.ts'
import { directory } from './application-api/directory.ts'
import { files } from './application-api/files.ts'
import { jobs } from './application-api/jobs.ts'
import { liveMeetings } from './application-api/live-meetings.ts'
import { meetings } from './application-api/meetings.ts'
import { messages } from './application-api/messages.ts'
import { onboarding } from './application-api/onboarding.ts'
import { recordings } from './application-api/recordings.ts'
import { refuse, type SignedIn } from './application-api/requests.ts'
import { search } from './application-api/search.ts'
import { terminal } from './application-api/terminal.ts'
import { triggers } from './application-api/triggers.ts'
import type { ServiceContext } from './context.ts'

/** What screens read and write. Every success has a JSON body, also where there is nothing to say. */
export function createApplicationApi(context: ServiceContext) {
  const routes = new Hono<SignedIn>()
  routes.use(async (request, next) => {
    const account = context.authenticate(request.req.raw)
    // Looks only at the end of the path, so it also works below a prefix. While deletion is
    // pending, "/account/deletion" still answers, but "/accounts" and "/settings" get a 403.
    const isAboutAccount = /\/account(\/deletion)?$/.test(request.req.path)
    if (isBeingDeleted(account) && !isAboutAccount) refuse(403, 'This account is being deleted.')
    request.set('account', account)
    await next()
  })
  const areas = [
    account,
    onboarding,
    bots,
    messages,
    jobs,
    files,
    search,
    // Before the other meetings, whose "/recordings/:id" would take its routes.
    liveMeetings,
    recordings,
    meetings,
    directory,
    calendar,
    connectors,
    triggers,
    terminal,
  ]
  for (const area of areas) routes.route('/', area(context))
  return routes
}
