/*
 * Runs a small HTTP server on the loopback address, to which the browser returns after an app is
 * connected. `start` notes what was asked under a random state and puts that state into the
 * address; the request that brings it back is matched to the note, reported through the callback
 * and answered with a page. The server starts with the first address and is shared by later ones
 * until `close`. `serveConnectorReturn` ties this to the page's messages and to the app's end.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type Clock, systemClock } from './clock.ts'
import { connectorReturnPage } from './connector-return-page.ts'
import type { Program } from './program.ts'

/** Tells which app the user has connected, and where in Tandelo that was asked for. */
type Returned = (slug: string, bot?: string, destination?: 'meetings') => void
/**
 * `expires` is measured in the clock's uptime, so setting the computer's date neither shortens nor
 * extends it.
 */
type ConnectorReturnEntry = { slug: string; bot?: string; destination?: 'meetings'; expires: number }

const validFor = 10 * 60_000

/** The address to which the browser comes back when the user has connected an app there. Each works once. */
export class ConnectorReturn {
  readonly #returned: Returned
  readonly #logo: string
  readonly #clock: Clock
  /**
   * Keyed by the state in the address. An entry leaves when it is used, swept or cleared by
   * `close`.
   */
  readonly #pending = new Map<string, ConnectorReturnEntry>()
  readonly #stopSweeping: () => void
  /** Shared by all that ask for an address at once. */
  #server: Promise<Server> | undefined

  /** `logo` is an image's data address. */
  constructor(returned: Returned, logo = '', clock: Clock = systemClock) {
    this.#returned = returned
    this.#logo = logo
    this.#clock = clock
    // This just frees the memory of addresses that nobody came back to. `#answer` checks the time
    // itself, since an entry may stay up to a minute past its end.
    this.#stopSweeping = clock.every(60_000, () => {
      for (const [state, { expires }] of this.#pending) {
        if (expires <= clock.uptime()) this.#pending.delete(state)
      }
    })
  }

  async start(slug: string, bot?: string, destination?: 'meetings') {
    // The checks come before the server, so a bad request neither opens a port nor leaves an
    // entry.
    if (destination != null && destination !== 'meetings') throw new Error('Invalid destination')
    if (!/^[a-z0-9_-]{1,100}$/.test(slug)) throw new Error('Invalid app')
    if (bot != null && !/^[0-9a-f-]{36}$/i.test(bot)) throw new Error('Invalid conversation')
    // The promise is stored before it settles, so a second caller waits for the same server. After
    // a failure the field is emptied, or every later call would get the old error.
    this.#server ??= this.#listen().catch((error: unknown) => {
      this.#server = undefined
      throw error
    })
    // A server that has been closed meanwhile has no address, hence no port.
    const port = portOf(await this.#server)
    if (!port) throw new Error('Could not prepare app return')
    const state = randomBytes(32).toString('hex')
    this.#pending.set(state, { slug, bot, destination, expires: this.#clock.uptime() + validFor })
    return `http://127.0.0.1:${port}/connector-return?state=${state}`
  }

  /**
   * May run again: by then the entries are gone and no server is left to close.
   */
  close() {
    this.#stopSweeping()
    this.#pending.clear()
    this.#server
      ?.then((server) => {
        server.close()
        // `close` alone refuses new connections but lets open requests finish; this ends those
        // too.
        server.closeAllConnections()
      })
      .catch(() => {})
    this.#server = undefined
  }

  async #listen() {
    const server = createServer(
      { requestTimeout: 10_000, headersTimeout: 10_000, connectionsCheckingInterval: 1_000 },
      (request, response) => this.#answer(request, response, server),
    )
    // Port 0 lets the system choose a free one, which is why it is read back from the server.
    server.listen(0, '127.0.0.1')
    // Rejects if the server reports an error first, which `start` passes on.
    await once(server, 'listening')
    return server
  }

  #answer({ method, headers, url = '' }: IncomingMessage, response: ServerResponse, server: Server) {
    const nonce = randomBytes(18).toString('base64')
    const show = (status: number, variant: Parameters<typeof connectorReturnPage>[0]) => {
      response.writeHead(status, {
        'Cache-Control': 'no-store',
        'Referrer-Policy': 'no-referrer',
        'Content-Type': 'text/html; charset=utf-8',
        'Content-Security-Policy': `default-src 'none'; style-src 'nonce-${nonce}'; img-src data:; frame-ancestors 'none'; base-uri 'none'`,
      })
      response.end(connectorReturnPage(variant, nonce, this.#logo))
    }

    const address = URL.parse(url, 'http://127.0.0.1')
    const state = address?.searchParams.get('state') ?? ''
    const entry = this.#pending.get(state)
    // The Host header must match exactly: `localhost` with the right port is refused, though it
    // leads to the same server.
    const isExpected =
      headers.host === `127.0.0.1:${portOf(server)}` &&
      method === 'GET' &&
      address?.pathname === '/connector-return'
    // A refusal leaves the entry alone, so a HEAD request beforehand doesn't spoil the visit that
    // follows.
    if (!isExpected || !entry || entry.expires <= this.#clock.uptime()) return show(400, 'expired')
    // Removed before anything is reported, so a reloaded page can't report the same connection
    // twice.
    this.#pending.delete(state)
    this.#returned(entry.slug, entry.bot, entry.destination)
    // The status comes from the address and decides the wording alone; the callback has run either
    // way.
    show(200, address.searchParams.get('status') === 'success' ? 'connected' : 'neutral')
  }
}

const portOf = (server: Server) => (server.address() as AddressInfo | null)?.port

/** Lets the page have the browser come back to the app. */
export function serveConnectorReturn({ electron: { app }, file, mainWindow, messages }: Program) {
  const logo = `data:image/png;base64,${readFileSync(file('assets/icon.png'), 'base64')}`
  // The window comes forward before the page is told, whatever the outcome was.
  const connectorReturn = new ConnectorReturn((...returned) => {
    mainWindow.bringToFront()
    messages.push('connector-return', ...returned)
  }, logo)
  messages.answer('connector-return-start', (...given) => connectorReturn.start(...given))
  app.on('before-quit', () => connectorReturn.close())
}
