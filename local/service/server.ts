/*
 * Assembles the HTTP apps for the API, the runtime and the web app. They share one base that turns
 * foreign pages away, handles CORS, passes requests to the traffic watcher and shapes failures as
 * JSON; only the routes mounted on it differ. Order matters in the base, because Hono runs
 * middleware in the order in which it is added.
 */
import type { HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { cors } from 'hono/cors'
import { HTTPException } from 'hono/http-exception'
import { createApplicationApi } from './application-api.ts'
import { createAuth } from './auth.ts'
import { createBrowserService } from './browsers/browser-service.ts'
import { createConfig } from './config.ts'
import type { ServiceContext } from './context.ts'
import { createFunctions } from './functions.ts'
import { createHappenings } from './happenings.ts'
import { createRecordingStorage } from './recording-media.ts'
import { createRuntime } from './runtime.ts'
import type { Traffic } from './traffic.ts'
import { createUploads } from './uploads.ts'
import { createWebApp } from './web-app.ts'

/** Everything on the API's origin. Routes of uploads and of the browser service start at its root. */
export function createApiServer(context: ServiceContext, traffic: Traffic) {
  // The first two share a prefix. Hono tries handlers in the order of registration, so config gets
  // a path that both match first.
  return createServer(traffic, 'api')
    .route('/functions/v1/application-api/v1', createConfig(context))
    .route('/functions/v1/application-api/v1', createApplicationApi(context))
    .route('/functions/v1', createFunctions(context))
    .route('/auth/v1', createAuth(context))
    .route('/', createUploads(context))
    .route('/', createRecordingStorage(context))
    .route('/', createBrowserService(context))
}

export function createRuntimeServer(context: ServiceContext, traffic: Traffic) {
  return createServer(traffic, 'runtime').route('/', createRuntime(context))
}

export function createWebAppServer(context: ServiceContext, traffic: Traffic) {
  return createServer(traffic, 'web-app')
    .route('/', createWebApp(context))
    .route('/', createHappenings(context))
}

/** Only pages of this computer may ask. The desktop app's is a file. */
function isOwnPage(origin: string) {
  if (origin === 'file://') return true
  // The whole hostname is compared and the port ignored: `localhost` passes on any port,
  // `localhost.example.com` doesn't. `canParse` comes first because `new URL` throws on an origin
  // such as `null`.
  return URL.canParse(origin) && ['127.0.0.1', 'localhost', '[::1]'].includes(new URL(origin).hostname)
}

/** Failures and unknown routes answer `{detail}`, which clients show. */
function createServer(traffic: Traffic, service: Parameters<Traffic['watch']>[0]) {
  return new Hono<{ Bindings: HttpBindings }>()
    .use((request, next) => {
      // A browser sends some requests of any website without asking first.
      const origin = request.req.header('origin')
      // Programs outside a browser usually send no origin and pass. For a foreign page, CORS
      // headers alone would only hide the answer; throwing here keeps the request from reaching a
      // route.
      if (origin === undefined || isOwnPage(origin)) return next()
      throw new HTTPException(403, { message: 'This page may not use the local service.' })
    })
    .use(
      cors({
        origin: (origin) => (isOwnPage(origin) ? origin : null),
        allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
        allowHeaders: [
          'authorization',
          'content-type',
          'apikey',
          'x-client-info',
          'x-supabase-api-version',
          'last-event-id',
        ],
        exposeHeaders: ['Content-Location', 'Location'],
        maxAge: 600,
      }),
    )
    .use(traffic.watch(service))
    .notFound((request) => request.json({ detail: 'Not found' }, 404))
    .onError((error, request) => {
      // Intended refusals keep their status and text. Other errors go to the terminal, and the
      // client gets only a fixed sentence.
      if (error instanceof HTTPException) return request.json({ detail: error.message }, error.status)
      console.error(error)
      return request.json({ detail: 'The local service failed. See its terminal for the reason.' }, 500)
    })
}
