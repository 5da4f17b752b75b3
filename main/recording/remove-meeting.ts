import { t } from '../texts.ts'
import type { RemoteRemoval } from './recording-controller.ts'

const patience = 15_000

/** The service has the whole recording, whatever this computer believes. */
const complete = new Set(['queued', 'preparing', 'transcribing', 'ready'])

/** Ways to delete a recording on the service. One that it doesn't know counts as deleted. */
export function createRemoteRemoval(apiUrl: string, request: typeof fetch) {
  const ask = (path: string, method: string, token: string) =>
    request(`${apiUrl}${path}`, {
      method,
      headers: { Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(patience),
    })

  async function forget(id: string, token: string) {
    const removed = await ask(`/meetings/${encodeURIComponent(id)}`, 'DELETE', token)
    if (!removed.ok && removed.status !== 404) throw new Error(`Answer ${removed.status}`)
  }

  /** Spares a recording whose upload arrived and only the answer was lost. */
  async function removeRemote(id: string, token: string): Promise<RemoteRemoval> {
    try {
      const found = await ask(`/recordings/${encodeURIComponent(id)}`, 'GET', token)
      if (found.ok && complete.has((await found.json()).status)) return 'complete'
      if (!found.ok && found.status !== 404) throw new Error(`Answer ${found.status}`)
      await forget(id, token)
      return 'removed'
    } catch (cause) {
      throw new Error(t('Could not remove recording. Please try again.'), { cause })
    }
  }

  return { forget, removeRemote }
}
