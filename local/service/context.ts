import type { Account, World } from './world.ts'

/** Where each service answers. None ends with a slash. */
export type ServiceAddresses = {
  apiUrl: string
  /** The hosted backend: `/auth/v1`, `/realtime/v1`. */
  supabaseUrl: string
  supabaseAnonKey: string
  functionsUrl: string
  /** Has an origin of its own: event streams would use up the few connections that a browser opens to one. */
  runtimeUrl: string
  uploadUrl: string
  browserServiceUrl: string
  fileServiceUrl: string
  webAppUrl: string
}

/** What every service area receives. */
export type ServiceContext = {
  world: World
  /** The services' clock, in milliseconds. */
  now: () => number
  addresses: ServiceAddresses
  /** The account whose access token the request carries. Throws Hono's `HTTPException` with 401 for any other. */
  authenticate: (request: Request) => Account
  /** Shows a line to whoever runs the service. */
  print: (line: string) => void
  /** Ends when the service closes: timers and open streams must end with it. */
  closing: AbortSignal
}
