import type { Account } from './account.ts'
import { browserApiUrl, serviceAddresses } from './client.ts'

/** Sends a request that the page's end doesn't cut off. Nobody hears whether it arrives. */
export function sendLastRequest({ session }: Pick<Account, 'session'>, path: string) {
  const { api, browser } = serviceAddresses()
  fetch(browserApiUrl(api, browser, path, 'POST'), {
    method: 'POST',
    keepalive: true,
    headers: { Authorization: `Bearer ${session()?.access_token}` },
  }).catch(() => {})
}
