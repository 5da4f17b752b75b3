/*
 * Keeps track of which bots hear of changes in a connected mail or calendar account, and sets them
 * to work when one happens. The patch route finds or makes the row for a service and connection,
 * changes its recipients and waits for an imitated provider, which takes the status from `pending`
 * to `active` or `failed`. `removeTriggers` takes out the rows of a connection, and `fireTrigger`
 * wakes the recipients of an active one. They share the list behind `triggersOf`, and clients
 * learn of changes through `world.announce`.
 */
import { Hono } from 'hono'
import type { ConnectedAccount, TriggerRoute } from '#common/records/connected-apps.ts'
import type { Job } from '#common/records/job.ts'
import type { ServiceContext } from '../context.ts'
import { pause } from '../pause.ts'
import { agentsOf } from '../runtime/agents.ts'
import type { Account } from '../world.ts'
import { accountsOf } from './connected-accounts.ts'
import { documentOf, readBody, refuse, requireBot, type SignedIn } from './requests.ts'

/** What the accounts of an app can notify bots of, by the app's slug. */
const servicesOf: Record<string, string[]> = {
  gmail: ['gmail'],
  googlecalendar: ['google-calendar'],
  outlook: ['outlook', 'outlook-calendar'],
  'microsoft-outlook-mail': ['outlook'],
  'microsoft-outlook-calendar': ['outlook-calendar'],
}

/**
 * Returns the stored list itself, so a push is kept. `removeTriggers` puts a new list in its
 * place, so fetch it again after a wait instead of holding on to it.
 */
export const triggersOf = (account: Account) => documentOf<TriggerRoute[]>(account, '/triggers', () => [])
/**
 * An account with a missing or unlisted slug has no services, and the patch route then answers
 * 422.
 */
export const triggerServicesOf = ({ service_slug = '' }: ConnectedAccount) => servicesOf[service_slug] ?? []

/** Accounts whose provider accepts no change for now. */
export const refusingAccounts = (account: Account) =>
  documentOf<Set<string>>(account, 'refusing accounts', () => new Set())

/** Which bots hear of what happens in the user's mail and calendars. */
export function triggers(context: ServiceContext) {
  const { world, closing } = context
  const routes = new Hono<SignedIn>()

  routes.get('/triggers', (request) => request.json(triggersOf(request.var.account)))

  routes.patch('/bots/:bot/inbound', async (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const { service, connected_account_id, enabled } = await readBody(request)
    if (typeof enabled !== 'boolean') refuse(422, 'enabled must be true or false.')
    const connection = accountsOf(account).find(({ id }) => id === connected_account_id)
    if (!connection) refuse(404, 'Account not found')
    if (typeof service !== 'string' || !triggerServicesOf(connection).includes(service))
      refuse(422, 'This account has no such trigger.')
    // Only switching on needs a working connection; a bot can still be taken off an account that
    // has lapsed.
    if (enabled && connection.status !== 'ACTIVE') refuse(409, 'Connect this account again first.')
    // Comes after the checks on the request, because it adds a row when there is none and a
    // refused request should not leave one behind.
    const trigger = triggerOf(account, service, connection.id)
    if (trigger.removing_account) refuse(409, 'This account is being removed.')
    change(account, trigger, bot.id, enabled)
    // The answer waits for the provider, so it carries the final status. Adding a second bot to an
    // active trigger skips this.
    if (trigger.enabled && trigger.status !== 'active') await reachProvider(account, trigger)
    announce(account, trigger, bot.id)
    return request.json(trigger)
  })

  // The bot is first taken out of the recipients and then appended if wanted, so enabling it twice
  // lists it once. Removing the last recipient switches the trigger off.
  function change(account: Account, trigger: TriggerRoute, bot: string, enabled: boolean) {
    const isRefused = refusingAccounts(account).has(trigger.connected_account_id)
    const others = trigger.recipients.filter(({ bot_id }) => bot_id !== bot)
    // Has to be read before `enabled` and `error` are overwritten below. A trigger that was off or
    // had failed starts again as `pending`, while an active one keeps its status when recipients
    // change.
    const isNew = !trigger.enabled || Boolean(trigger.error)
    trigger.recipients = enabled ? [...others, { bot_id: bot }] : others
    trigger.enabled = trigger.recipients.length > 0
    delete trigger.error
    delete trigger.cleanup_bot_id
    if (isNew) trigger.status = 'pending'
    // The provider goes on notifying until it hears of this through the bot that was the last.
    if (!trigger.enabled && isRefused)
      Object.assign(trigger, { error: 'The account could not be told to stop.', cleanup_bot_id: bot })
  }

  /** The provider takes a moment until it notifies. */
  async function reachProvider(account: Account, trigger: TriggerRoute) {
    trigger.status = 'pending'
    await pause(context, 900, closing)
    // Another request may have removed the last recipient during the pause, and the trigger must
    // not become active then.
    if (!trigger.enabled) return
    if (refusingAccounts(account).has(trigger.connected_account_id))
      Object.assign(trigger, { status: 'failed', error: 'The account does not answer.' })
    else trigger.status = 'active'
  }

  const announce = (account: Account, { connected_account_id }: TriggerRoute, bot?: string) =>
    world.announce(account.user.id, { type: 'connectors', entity: connected_account_id, bot })

  return routes
}

/**
 * Service and connection together identify a row. The object returned is the one in the list, so
 * what callers change on it is stored without a further step.
 */
function triggerOf(account: Account, service: string, connection: string) {
  const all = triggersOf(account)
  const known = all.find((row) => row.service === service && row.connected_account_id === connection)
  if (known) return known
  const made: TriggerRoute = {
    service,
    connected_account_id: connection,
    enabled: false,
    recipients: [],
    status: 'pending',
  }
  all.push(made)
  return made
}

/** Before an account goes, its provider has to stop notifying; its triggers say so meanwhile. */
export async function removeTriggers(context: ServiceContext, account: Account, connection: string) {
  const announce = () => context.world.announce(account.user.id, { type: 'connectors', entity: connection })
  const leaving = triggersOf(account).filter(
    ({ connected_account_id }) => connected_account_id === connection,
  )
  if (!leaving.length) return
  // While this mark is set, the patch route refuses changes and `fireTrigger` ignores the row, so
  // nothing new begins during the pause.
  for (const trigger of leaving) Object.assign(trigger, { removing_account: true, error: null })
  announce()
  await pause(context, 700, context.closing)
  if (refusingAccounts(account).has(connection)) {
    const error = 'The account could not be told to stop.'
    for (const trigger of leaving) Object.assign(trigger, { error })
    announce()
    // Throws, so the rows stay in the list and the caller's removal of the account stops here
    // unless it catches this.
    refuse(502, error)
  }
  // The list is read again after the pause, so rows that were added meanwhile for other
  // connections are kept.
  const kept = triggersOf(account).filter((trigger) => !leaving.includes(trigger))
  account.documents.set('/triggers', kept)
}

/**
 * `tells` is what wakes the bot, `read` names the step it shows and `report` is what it says at
 * the end.
 */
const happenings: Record<string, { event: string; tells: string; read: string; report: string }> = {
  mail: {
    event: 'new-email',
    tells: 'A new e-mail has arrived.',
    read: 'Reading the new e-mail',
    report:
      'A customer asks whether the tills come in green. I’ve put a **draft** beside the e-mail for you.',
  },
  calendar: {
    event: 'changed',
    tells: 'A calendar event has changed.',
    read: 'Looking at your calendar',
    report: 'Tomorrow’s first meeting has moved to **10:30**, so you have an hour more in the morning.',
  },
}

/** Something happens in a connected account: the bots that are to hear of it set to work. */
export function fireTrigger(context: ServiceContext, account: Account, service: string, connection: string) {
  // Decided by the name: `google-calendar` and `outlook-calendar` count as calendar, `gmail` and
  // `outlook` as mail.
  const happening = happenings[service.includes('calendar') ? 'calendar' : 'mail']
  // Used for the account's trigger rows and for the triggers listed on a job, which is why it asks
  // for no more than these two fields.
  const isFired = (trigger: { service: string; connected_account_id: string }) =>
    trigger.service === service && trigger.connected_account_id === connection
  const trigger = triggersOf(account).find(isFired)
  if (!happening || !trigger?.enabled || trigger.status !== 'active' || trigger.removing_account) return
  const { tells, read, report } = happening
  for (const { bot_id } of trigger.recipients) {
    // Only enabled jobs with this very trigger are marked as running. A recipient without such a
    // job is woken all the same.
    const jobs = (account.jobs.get(bot_id) ?? []).filter(
      ({ enabled, triggers }) => enabled && triggers?.some(isFired),
    )
    const setRunning = (job: Job, running: boolean) => {
      job.running = running
      context.world.announce(account.user.id, { type: 'jobs', entity: job.id, bot: bot_id })
    }
    agentsOf(context).wake(account, bot_id, tells, async ({ use, say }) => {
      for (const job of jobs) setRunning(job, true)
      // The `finally` clears the running marks even if a step throws, so no job goes on looking
      // busy.
      try {
        await use(read, 2500)
        await say(report)
      } finally {
        for (const job of jobs) setRunning(job, false)
      }
    })
  }
}
