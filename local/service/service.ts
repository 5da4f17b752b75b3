/*
 * Starts the API, runtime and web app servers in one process around shared state in memory. The
 * ports open first, because the context needs their addresses; requests that come early wait on a
 * promise until the apps are built from that context. Upgrade requests to the API server go past
 * the apps to one of three socket services, chosen by path. The returned handle exposes state and
 * controls to its caller, who must call `close` to end it all.
 */
import { once } from 'node:events'
import type { Server } from 'node:http'
import { createAdaptorServer } from '@hono/node-server'
import { HTTPException } from 'hono/http-exception'
import { listen } from '#scripts/listen.ts'
import { computersOf } from './browsers/browser-computers.ts'
import { createViewerServer, viewerPath } from './browsers/browser-viewer-server.ts'
import type { ServiceContext } from './context.ts'
import type { ServiceAddresses, ServiceOptions } from './contract.ts'
import { createEmailCodes } from './email-codes.ts'
import { createRelayServer, relayPath } from './live-meetings/relay-server.ts'
import { furnishLivelyAccount } from './lively-account.ts'
import { isNewUser, setUpWorkspace } from './provisioning.ts'
import { createRealtime } from './realtime.ts'
import { createApiServer, createRuntimeServer, createWebAppServer } from './server.ts'
import { bearerToken, createSessions } from './sessions.ts'
import { createTraffic } from './traffic.ts'
import { createWorld } from './world.ts'

/**
 * The little that the servers need of an app, so that apps with different route types fit into one
 * record.
 */
type Application = { fetch: (request: Request, bindings: object) => Response | Promise<Response> }

/**
 * The other ports follow from this one: 57322 for the runtime and 57323 for the web app. A given
 * port of 0 stays 0 for all three, since `0 && …` is 0.
 */
const defaultPort = 57321

/** Starts all hosted services on this computer. They keep their state in memory and end with `close`. */
export async function startLocalService({
  port = defaultPort,
  runtimePort = port && port + 1,
  webAppPort = port && port + 2,
  account = 'empty',
  botPace,
  holdBots,
  appCount,
  accessTokenSeconds,
  deletionSeconds,
  print = console.log,
}: ServiceOptions & { print?: (line: string) => void } = {}) {
  const closing = new AbortController()
  const apps = Promise.withResolvers<Record<'api' | 'runtime' | 'webApp', Application>>()
  const servers: Server[] = []
  /** Addresses are known once the ports are open, and services need the addresses: early requests wait. */
  async function open(name: 'api' | 'runtime' | 'webApp', wanted: number) {
    // Without `overrideGlobalObjects: false` the adapter would replace the global `Request` and
    // `Response` for the whole process.
    const server = createAdaptorServer({
      fetch: async (request, env) => (await apps.promise)[name].fetch(request, env),
      overrideGlobalObjects: false,
    }) as Server
    // Listed before it listens and before the first `await`, so the list follows the order of the
    // `open` calls and the API server is at index 0.
    servers.push(server)
    return listen(server, { asked: wanted, first: 0 })
  }
  function closeServers() {
    return Promise.all(
      servers.map(async (server) => {
        // A server whose port never opened, or that is closed already, has no closing to wait for.
        if (!server.listening) return
        // Listens for the event before `close` is called, so it can't be missed. `close` alone
        // would wait for long answers such as event streams; cutting the connections ends them.
        const closed = once(server, 'close')
        server.close()
        server.closeAllConnections()
        await closed
      }),
    )
  }

  const origins = await Promise.all([
    open('api', port),
    open('runtime', runtimePort),
    open('webApp', webAppPort),
  ]).catch(async (error) => {
    // If one port can't be opened, the servers that already listen are closed before the error
    // goes to the caller.
    await closeServers()
    throw error
  })
  const addresses = describeAddresses(origins)
  const now = () => Date.now()
  const furnish = account === 'lively' ? furnishLivelyAccount : setUpWorkspace
  // `||` skips furnishing for accounts that `isNewUser` accepts.
  const world = createWorld({ furnish: (account) => void (isNewUser(account) || furnish(account)) })
  const sessions = createSessions({ world, now, accessTokenSeconds })
  const emailCodes = createEmailCodes({ now, print })
  const traffic = createTraffic({ now, closing: closing.signal })
  const context: ServiceContext = {
    deletionSeconds,
    world,
    now,
    addresses,
    sessions,
    emailCodes,
    authorizations: new Map(),
    authenticate(request) {
      // A request without a bearer header gives an empty token, which `read` rejects, so it ends
      // in the same 401 as an expired one.
      const known = sessions.read(bearerToken(request.headers))
      if (known) return known.account
      throw new HTTPException(401, { message: 'Your session has expired. Please sign in again.' })
    },
    print,
    appCount,
    botPace,
    holdBot: holdBots ? traffic.hold : undefined,
    closing: closing.signal,
  }
  const realtime = createRealtime(context)
  const relay = createRelayServer(context)
  const viewers = createViewerServer(context)
  servers[0]?.on('upgrade', async (request, socket, head) => {
    // Its client may go while it is held.
    socket.on('error', () => undefined)
    // Drops the query, so `/a?x=1` is compared as `/a`. Paths that are neither the relay's nor the
    // viewer's go to realtime.
    const path = request.url?.split('?', 1)[0]
    const service = path === relayPath ? relay : path === viewerPath ? viewers : realtime
    if (await traffic.admit(request)) service.accept(request, socket, head)
    else socket.destroy()
  })
  // Lets the waiting requests through. It comes last, when the context and the socket services are
  // complete.
  apps.resolve({
    api: createApiServer(context, traffic),
    runtime: createRuntimeServer(context, traffic),
    webApp: createWebAppServer(context, traffic),
  })

  return {
    ...addresses,
    addresses,
    world,
    requests: traffic.requests,
    next: traffic.next,
    faults: traffic.faults,
    release: traffic.release,
    /** Cuts every live feed; clients connect again by themselves. */
    disconnect: realtime.disconnect,
    /** Cuts the transcription of all meetings that are recorded right now. */
    disconnectRelay: relay.disconnect,
    /** The bots' cloud computers: `look(bot)` tells who has control and what was typed, `disconnect(bot)` cuts viewers off. */
    computers: computersOf(context),
    /** The code that the newest e-mail to this address holds. */
    codeFor: emailCodes.latest,
    /** Signs a user in without the way through the e-mail. */
    signIn: (email: string) => sessions.start(world.accountOf(email)),
    async close() {
      // Tells everything that holds the closing signal first. The socket services must close
      // before the servers: `closeAllConnections` doesn't cut upgraded sockets, and a server's
      // `close` event waits for them.
      closing.abort()
      realtime.close()
      relay.close()
      viewers.close()
      await closeServers()
    },
  }
}

export type LocalService = Awaited<ReturnType<typeof startLocalService>>

/**
 * The order must match that of the `open` calls. All three are strings, so the compiler wouldn't
 * notice a swap.
 */
function describeAddresses([api, runtimeUrl, webAppUrl]: [string, string, string]): ServiceAddresses {
  return {
    apiUrl: `${api}/functions/v1/application-api/v1`,
    functionsUrl: `${api}/functions/v1`,
    supabaseUrl: api,
    supabaseAnonKey: 'local-public-key',
    uploadUrl: api,
    browserServiceUrl: api,
    fileServiceUrl: api,
    runtimeUrl,
    webAppUrl,
  }
}
