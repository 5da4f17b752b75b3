import { t } from '../texts.ts'
import type { RemoteRemoval } from './recording-controller.ts'

const patience = 15_000

/** The service has the whole recording, whatever this computer believes. */
const complete = new Set(['queued', 'preparing', 'transcribing', 'ready'])

/** Deletes a recording on the service, unless its upload arrived and only the answer was lost. */
export function createRemoteRemoval(apiUrl: string, request: typeof fetch) {
  return async function removeRemote(id: string, token: string): Promise<RemoteRemoval> {
    const ask = (path: string, method: string) =>
      request(`${apiUrl}${path}/${encodeURIComponent(id)}`, {
        method,
        headers: { Authorization: `Bearer ${token}` },
        signal: AbortSignal.timeout(patience),
      })
    try {
      const found = await ask('/recordings', 'GET')
      if (found.ok && complete.has((await found.json()).status)) return 'complete'
      if (!found.ok && found.status !== 404) throw new Error(`Answer ${found.status}`)
      const removed = await ask('/meetings', 'DELETE')
      if (!removed.ok && removed.status !== 404) throw new Error(`Answer ${removed.status}`)
      return 'removed'
    } catch (cause) {
      throw new Error(t('Could not remove recording. Please try again.'), { cause })
    }
  }
}
