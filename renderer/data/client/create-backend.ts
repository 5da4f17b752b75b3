import { GoTrueClient as AuthClient } from '@supabase/auth-js'
import type { RealtimeClient } from '@supabase/realtime-js'
import type { Fetch } from './backend-fetch.ts'

/** The hosted backend: who is signed in, and live rows, whose client comes with the first use. */
export type Backend = { auth: AuthClient; realtime: () => Promise<RealtimeClient> }

export function createBackend(
  address: string,
  key: string,
  { global: { fetch } }: { global: { fetch: Fetch } },
): Backend {
  const auth = new AuthClient({
    url: `${address}/auth/v1`,
    headers: { apikey: key, Authorization: `Bearer ${key}` },
    // Sessions of earlier versions lie here.
    storageKey: `sb-${new URL(address).hostname.split('.')[0]}-auth-token`,
    autoRefreshToken: true,
    persistSession: true,
    detectSessionInUrl: true,
    fetch,
  })
  let realtime: Promise<RealtimeClient> | undefined
  return {
    auth,
    realtime() {
      realtime ??= import('@supabase/realtime-js').then(
        ({ RealtimeClient }) =>
          new RealtimeClient(`${address.replace(/^http/, 'ws')}/realtime/v1`, {
            params: { apikey: key },
            accessToken: async () => (await auth.getSession()).data.session?.access_token ?? key,
          }),
      )
      return realtime
    },
  }
}
