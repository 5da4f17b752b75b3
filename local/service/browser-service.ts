/*
 * Serves the routes that connect to, watch and show bot computers. A computer is just a generation
 * number and an expiry time, held in a map that the routes of one service share and that is gone
 * when the process ends. The connect and viewer routes go through computerOf, which starts or
 * prolongs a computer, while the status route only reads the map.
 */
import { Hono } from 'hono'
import { refuse, requireBot } from './application-api/requests.ts'
import { browserViewerPage } from './browser-viewer.ts'
import type { ServiceContext } from './context.ts'

const hour = 3_600_000

/** The cloud computers of bots: connecting, watching, taking control, and the page that shows one. */
export function createBrowserService({ authenticate, addresses, now }: ServiceContext) {
  const routes = new Hono()
  /** By bot id; taking control makes a new generation. */
  const computers = new Map<string, { generation: number; expires: number }>()

  // Each call moves the expiry to an hour from now. The generation stays while the computer is
  // usable and otherwise rises by one: the first is 1, and an expired 3 comes back as 4, because
  // the old entry is kept to count on from.
  function computerOf(bot: string, { renew = false } = {}) {
    const known = computers.get(bot)
    const isUsable = known !== undefined && known.expires > now()
    const computer = {
      generation: isUsable && !renew ? known.generation : (known?.generation ?? 0) + 1,
      expires: now() + hour,
    }
    computers.set(bot, computer)
    return computer
  }

  function viewer(request: Request, bot: string, isEmbedded: boolean) {
    const { name } = requireBot(authenticate(request), bot)
    // Only the exact value true makes the page watch-only; without the parameter it is
    // interactive.
    const isInteractive = new URL(request.url).searchParams.get('observe') !== 'true'
    const { generation } = computerOf(bot)
    if (isEmbedded) return { html: browserViewerPage({ name, isInteractive }), generation }
    const query = new URLSearchParams({ name, observe: String(!isInteractive) })
    return { url: `${addresses.fileServiceUrl}/computer/open?${query}`, generation }
  }

  routes.get('/bots/:bot/computer/status', (request) => {
    const bot = requireBot(authenticate(request.req.raw), request.req.param('bot'))
    const computer = computers.get(bot.id)
    // Asking for the status starts and prolongs nothing. A computer counts as stopped at the very
    // moment it expires, which agrees with the strict comparison in computerOf.
    if (!computer || computer.expires <= now()) return request.json({ status: 'stopped', login_sync: {} })
    const { generation, expires } = computer
    return request.json({
      status: 'ready',
      generation,
      expires_at: new Date(expires).toISOString(),
      login_sync: {},
    })
  })

  routes.post('/bots/:bot/computer/connect', (request) => {
    const bot = requireBot(authenticate(request.req.raw), request.req.param('bot'))
    const { observe, viewer: form } = request.req.query()
    if (observe === 'true') return request.json(viewer(request.req.raw, bot.id, form === 'embed'))
    return request.json({ generation: computerOf(bot.id, { renew: true }).generation })
  })

  routes.post('/bots/:bot/computer/view', (request) => {
    requireBot(authenticate(request.req.raw), request.req.param('bot'))
    return request.json({})
  })

  routes.post('/computer/viewer', (request) => {
    const { bot_id, embed } = request.req.query()
    if (!bot_id) refuse(422, 'bot_id is missing.')
    return request.json(viewer(request.req.raw, bot_id, embed === 'true'))
  })

  routes.post('/computer/disconnect', (request) => {
    authenticate(request.req.raw)
    return request.json({})
  })

  routes.get('/computer/open', (request) => {
    const { name = 'Your bot', observe } = request.req.query()
    return request.html(browserViewerPage({ name, isInteractive: observe !== 'true' }))
  })

  return routes
}
