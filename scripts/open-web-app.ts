import { createServer, type RequestListener, type Server } from 'node:http'
import { findServices, type Services } from './find-services.ts'
import { listen } from './listen.ts'
import { openOutside } from './open-outside.ts'

type ServePage = (services: Services, server: Server) => RequestListener | Promise<RequestListener>

/** Serves the web app together with its services until Ctrl+C, and shows it in the person's browser. */
export async function openWebApp(servePage: ServePage) {
  // Everything runs in this process and lives in its memory.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => process.exit(0))

  const services = await findServices()
  const server = createServer()
  const answer = await servePage(services, server)
  server.on('request', (request, response) => {
    const servicePage = /^\/(?:terms|privacy|happenings)$/.exec(request.url ?? '')?.[0]
    if (!servicePage || !services.webAppUrl) return answer(request, response)
    response.writeHead(302, { Location: services.webAppUrl + servicePage }).end()
  })
  const asked = process.env.PORT ? Number(process.env.PORT) : undefined
  const address = await listen(server, { asked, first: 8263 }).catch(({ message }) => {
    console.error(message)
    process.exit(1)
  })
  console.log(`Tandelo is ready: ${address}`)
  // npm keeps an option without a `--` before it for itself, as a setting.
  const staysClosed = process.argv.includes('--no-open') || process.env.npm_config_open === ''
  // It stands in the terminal, too: whoever has no program for it opens it by hand.
  if (!staysClosed) openOutside(address)
}
