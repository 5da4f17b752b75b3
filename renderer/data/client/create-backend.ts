import { GoTrueClient } from '@supabase/auth-js'
import type { RealtimeClient } from '@supabase/realtime-js'
import type { Fetch } from './backend-fetch.ts'

/** The original answers everybody with a failed renewal for a minute, also when the service is back. */
class AuthClient extends GoTrueClient {
  forgetFailure() {
    this.lastRefreshFailure = null
  }
}

/** The hosted backend: who is signed in, and live rows, whose client comes with the first use. */
export type Backend = {
  auth: GoTrueClient
  /** Lets the next reader of an expired session renew it, however lately that failed. */
  renewAgain: () => void
  realtime: () => Promise<RealtimeClient>
}

const sessionKeyEnd = '-auth-token'

const storedSessionKey = () => Object.keys(localStorage).find((key) => key.endsWith(sessionKeyEnd))

/** Whether somebody is probably signed in, before it is known where the backend is. */
export function isSessionStored() {
  try {
    return storedSessionKey() !== undefined
  } catch {
    return false
  }
}

/** The token of whoever is probably signed in. It may have expired. */
export function storedAccessToken(): string | undefined {
  try {
    return JSON.parse(localStorage.getItem(storedSessionKey() ?? '') ?? '{}').access_token
  } catch {
    return undefined
  }
}

export function createBackend(
  address: string,
  key: string,
  { global: { fetch } }: { global: { fetch: Fetch } },
): Backend {
  const auth = new AuthClient({
    url: `${address}/auth/v1`,
    headers: { apikey: key, Authorization: `Bearer ${key}` },
    // Sessions of earlier versions lie here.
    storageKey: `sb-${new URL(address).hostname.split('.')[0]}${sessionKeyEnd}`,
    autoRefreshToken: true,
    persistSession: true,
    // People sign in with a code. Any page could lead them here with a session of its maker's in the address.
    detectSessionInUrl: false,
    fetch,
  })
  let realtime: Promise<RealtimeClient> | undefined
  return {
    auth,
    renewAgain: () => auth.forgetFailure(),
    realtime() {
      realtime ??= import('@supabase/realtime-js').then(
        ({ RealtimeClient }) =>
          new RealtimeClient(`${address.replace(/^http/, 'ws')}/realtime/v1`, {
            params: { apikey: key },
            accessToken: async () => (await auth.getSession()).data.session?.access_token ?? key,
          }),
        (error: unknown) => {
          // The next caller fetches the code anew.
          realtime = undefined
          throw error
        },
      )
      return realtime
    },
  }
}
