import { Hono } from 'hono'
import type { ServiceContext } from '../context.ts'
import { readBody, refuse, requireBot, requireText, type SignedIn } from './requests.ts'

export function jobs({ world }: ServiceContext) {
  const routes = new Hono<SignedIn>()

  routes.get('/bots/:bot/jobs', (request) => {
    const bot = requireBot(request.var.account, request.req.param('bot'))
    return request.json(request.var.account.jobs.get(bot.id) ?? [])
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
