/*
 * Serves the HTTP routes for starting, watching and controlling the cloud computer of a bot. The
 * routes share the computers that `computersOf` gives for the context; most first resolve the
 * account and its bot, then ask `running` for a computer that is already there or `start` for one
 * to use. A viewer gets a key with its computer, and that key leads from `/computer/open` to the
 * page and from the page to its live connection.
 */
import { Hono } from 'hono'
import { refuse, requireBot } from '../application-api/requests.ts'
import type { ServiceContext } from '../context.ts'
import { computersOf } from './browser-computers.ts'
import { browserViewerPage } from './browser-viewer.ts'
import { viewerPath } from './browser-viewer-server.ts'

/** The cloud computers of bots: connecting, watching, taking control, and the page that shows one. */
export function createBrowserService(context: ServiceContext) {
  const { authenticate, addresses } = context
  const computers = computersOf(context)
  const routes = new Hono()

  const pageOf = (key: string, isInteractive: boolean) =>
    browserViewerPage({
      address: `${addresses.fileServiceUrl.replace(/^http/, 'ws')}${viewerPath}?key=${key}`,
      isInteractive,
    })

  // Takes the raw request because it checks the account itself: `/computer/viewer` calls it
  // without having done so.
  function viewer(request: Request, botId: string, isEmbedded: boolean) {
    const account = authenticate(request)
    const computer = computers.start(account, requireBot(account, botId).id)
    const { generation } = computer
    const key = computers.createKey(computer)
    const observe = new URL(request.url).searchParams.get('observe') === 'true'
    // The phone's screen says when its document may react.
    if (isEmbedded) return { html: pageOf(key, false), generation }
    // Without `observe=true` this ends in `observe=false`, which opens a page that takes input.
    // The connect route gets here only with `observe=true`.
    return { url: `${addresses.fileServiceUrl}/computer/open?key=${key}&observe=${observe}`, generation }
  }

  routes.get('/bots/:bot/computer/status', (request) => {
    const bot = requireBot(authenticate(request.req.raw), request.req.param('bot'))
    const computer = computers.running(bot.id)
    if (!computer) return request.json({ status: 'stopped', login_sync: {} })
    const { generation, expires } = computer
    return request.json({
      status: 'ready',
      generation,
      expires_at: new Date(expires).toISOString(),
      login_sync: {},
    })
  })

  routes.post('/bots/:bot/computer/connect', (request) => {
    const account = authenticate(request.req.raw)
    const bot = requireBot(account, request.req.param('bot'))
    const { observe, viewer: form } = request.req.query()
    if (observe === 'true') return request.json(viewer(request.req.raw, bot.id, form === 'embed'))
    const computer = computers.start(account, bot.id)
    computer.isControlled = true
    return request.json({ generation: computer.generation })
  })

  routes.post('/bots/:bot/computer/view', (request) => {
    const account = authenticate(request.req.raw)
    const bot = requireBot(account, request.req.param('bot'))
    // Has to come before `start`: here a computer that no longer runs is answered with 409, not
    // replaced by another.
    if (!computers.running(bot.id)) refuse(409, 'The browser has expired. Please reconnect.')
    computers.start(account, bot.id)
    return request.json({})
  })

  routes.post('/computer/viewer', (request) => {
    const { bot_id, embed } = request.req.query()
    if (!bot_id) refuse(422, 'bot_id is missing.')
    return request.json(viewer(request.req.raw, bot_id, embed === 'true'))
  })

  routes.post('/computer/disconnect', (request) => {
    const account = authenticate(request.req.raw)
    const { bot_id } = request.req.query()
    // Without a `bot_id` the account gives back control of all its bots' computers.
    const released = bot_id ? [requireBot(account, bot_id)] : account.bots
    for (const { id } of released) {
      const computer = computers.running(id)
      if (computer) computer.isControlled = false
    }
    return request.json({})
  })

  routes.get('/computer/open', (request) => {
    // No sign-in is asked for here: the key in the address decides alone.
    const { key = '', observe } = request.req.query()
    if (!computers.isCurrent(key)) refuse(403, 'This address has expired.')
    return request.html(pageOf(key, observe !== 'true'))
  })

  return routes
}
