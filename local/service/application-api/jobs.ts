import { Hono } from 'hono'
import type { Job } from '#common/records/job.ts'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { readBody, refuse, requireBot, requireText, type SignedIn } from './requests.ts'
import { triggersOf } from './triggers.ts'

export function jobs({ world }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  routes.get('/bots/:bot/jobs', (request) => {
    const bot = requireBot(request.var.account, request.req.param('bot'))
    const { account } = request.var
    return request.json((account.jobs.get(bot.id) ?? []).map((job) => withTriggers(account, bot.id, job)))
  })

  routes.patch('/bots/:bot/jobs/:job', async (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const job = account.jobs.get(bot.id)?.find(({ id }) => id === request.req.param('job'))
    if (!job) refuse(404, 'Job not found')
    const { enabled, title, instruction } = await readBody(request)
    if (enabled !== undefined && typeof enabled !== 'boolean') refuse(422, 'enabled must be true or false.')
    Object.assign(job, {
      ...(enabled === undefined ? {} : { enabled }),
      ...(title === undefined ? {} : { title: requireText(title, 'title', 200) }),
      ...(instruction === undefined ? {} : { instruction: requireText(instruction, 'instruction', 4000) }),
    })
    world.announce(account.user.id, { type: 'jobs', entity: job.id, bot: bot.id })
    return request.json(job)
  })

  routes.delete('/bots/:bot/jobs/:job', (request) => {
    const { account } = request.var
    const bot = requireBot(account, request.req.param('bot'))
    const id = request.req.param('job')
    const kept = (account.jobs.get(bot.id) ?? []).filter((job) => job.id !== id)
    account.jobs.set(bot.id, kept)
    world.announce(account.user.id, { type: 'jobs', operation: 'DELETE', entity: id, bot: bot.id })
    return request.json({})
  })

  return routes
}

/** Whether what starts a job works is known by the trigger itself. */
function withTriggers(account: Account, bot: string, job: Job): Job {
  const triggers = job.triggers?.map((started) => {
    const { service, connected_account_id } = started
    const trigger = triggersOf(account).find(
      (row) => row.service === service && row.connected_account_id === connected_account_id,
    )
    if (!trigger) return { ...started, status: 'disconnected' }
    const { enabled, recipients, status, error } = trigger
    return { ...started, enabled: enabled && recipients.some(({ bot_id }) => bot_id === bot), status, error }
  })
  return triggers ? { ...job, triggers } : job
}
