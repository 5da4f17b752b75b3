import { buildSettings } from '#common/build-settings.ts'
import { createBackend } from './client/create-backend.ts'
import { createClient } from './client/create-client.ts'
import { desktop } from './desktop.ts'

export type { Session } from '@supabase/auth-js'
export { ApiRequestError } from './client/api-request-error.ts'
export { BACKEND_CONNECTION_ERROR } from './client/backend-fetch.ts'
export { type Backend, isSessionStored } from './client/create-backend.ts'
export { browserApiUrl } from './client/service-addresses.ts'

/** Whoever serves the page may name the service that goes with it. */
const servedApiUrl = document.querySelector<HTMLMetaElement>('meta[name="tandelo-api"]')?.content

/** The page's own client. */
export const {
  initialize,
  onSession,
  supabase,
  signOut,
  readSession,
  requestApi,
  onApiRecovery,
  backendFetch,
  runtimeFetch,
  chatTransport,
  fileUploadTransport,
  workerTransport,
  isRuntimeReachable,
  apiBase,
  runtimeUrl,
  serviceAddresses,
} = createClient({
  apiUrl: servedApiUrl || buildSettings.apiUrl,
  desktop,
  fetch: (input, init) => globalThis.fetch(input, init),
  createBackend,
})
