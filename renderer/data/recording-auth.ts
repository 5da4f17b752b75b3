import type { Session } from '@supabase/auth-js'
import type { DesktopBridge } from '#bridge/contract.ts'
import type { Backend } from './client/create-backend.ts'

type AuthClient = Pick<Backend['auth'], 'getSession' | 'refreshSession'>

const retryAfter = 5_000

/**
 * Keeps the main process, which records and uploads meetings, signed in as the page's user. Only access tokens
 * go there. Call the returned function with every new session: the newest is handed over until that succeeds.
 */
export function createRecordingAuthBridge(auth: AuthClient, desktop: Partial<DesktopBridge> | undefined) {
  let version = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  async function deliver(session: Session | null, delivery: number) {
    try {
      await desktop?.setRecordingSession?.(session?.access_token ?? null)
    } catch {
      // The main process couldn't verify the token, most likely because the service is out.
      if (delivery === version) timer = setTimeout(() => void deliverAgain(session, delivery), retryAfter)
    }
  }

  async function deliverAgain(session: Session | null, delivery: number) {
    const read = await auth.getSession().catch((error: unknown) => ({ data: { session: null }, error }))
    if (delivery !== version) return
    if (read.error) await deliver(session, delivery)
    else if (read.data.session) await syncRecordingSession(read.data.session)
  }

  async function syncRecordingSession(session: Session | null) {
    version += 1
    clearTimeout(timer)
    await deliver(session, version)
  }

  /** The owner's current access token, or null for anybody else. */
  async function tokenOf(owner: string, refresh: boolean) {
    const read = () => auth.getSession()
    const reads = refresh ? [read, () => auth.refreshSession(), read] : [read, read]
    let token: string | null = null
    for (const next of reads) {
      const { data, error } = await next()
      if (error || data.session?.user.id !== owner) return null
      token = data.session.access_token
    }
    return token
  }

  desktop?.onRecordingAuthRequest?.(async ({ id, owner, refresh }) => {
    const token = await tokenOf(owner, refresh).catch(() => null)
    // An answer that can't be delivered has nobody waiting for it.
    await desktop.answerRecordingAuth?.(id, token && owner, token).catch(() => {})
  })

  return syncRecordingSession
}
