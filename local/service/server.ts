import { Hono } from 'hono'
import { HTTPException } from 'hono/http-exception'
import { createApplicationApi } from './application-api.ts'
import { createAuth } from './auth.ts'
import { createBrowserService } from './browser-service.ts'
import { createConfig } from './config.ts'
import type { ServiceContext } from './context.ts'
import { createFunctions } from './functions.ts'
import { createRuntime } from './runtime.ts'
import { createUploads } from './uploads.ts'
import { createWebApp } from './web-app.ts'

/** Everything on the API's origin. Routes of uploads and of the browser service start at its root. */
export function createApiServer(context: ServiceContext) {
  return createServer()
    .route('/functions/v1/application-api/v1', createConfig(context))
    .route('/functions/v1/application-api/v1', createApplicationApi(context))
    .route('/functions/v1', createFunctions(context))
    .route('/auth/v1', createAuth(context))
    .route('/', createUploads(context))
    .route('/', createBrowserService(context))
}

export function createRuntimeServer(context: ServiceContext) {
  return createServer().route('/', createRuntime(context))
}

export function createWebAppServer(context: ServiceContext) {
  return createServer().route('/', createWebApp(context))
}

/** Failures and unknown routes answer `{detail}`, which clients show. */
function createServer() {
  return new Hono()
    .notFound((request) => request.json({ detail: 'Not found' }, 404))
    .onError((error, request) => {
      if (error instanceof HTTPException) return request.json({ detail: error.message }, error.status)
      console.error(error)
      return request.json({ detail: 'The local service failed. See its terminal for the reason.' }, 500)
    })
}
