import type { Session } from '#renderer/data/client.ts'
import { recoverableStartupError, startupRecovery } from '#renderer/data/startup-recovery.ts'
import type { AppContext } from './context.ts'
import { initialAccountState } from './state.ts'

/** A cloud browser that doesn't close must not keep anybody signed in. */
const longestBrowserClose = 5_000

type SessionOptions = { onOwnerChange: () => void; refreshBots: () => Promise<void> }

/** Starts the client and follows who is signed in. */
export function createSessionGates(context: AppContext, { onOwnerChange, refreshBots }: SessionOptions) {
  const { services, get, set, owner } = context
  const { apiBase, clearCaches, closeBrowser, desktop, endSession, initialize, isPhone } = services
  const { onSessionChange, setToastOwner } = services

  /** Takes over a session; another account's starts from nothing. */
  function acceptSession(session: Session | null) {
    const previous = owner()
    const next = session?.user.id ?? null
    setToastOwner(next)
    if (next === previous) {
      // The hosted backend repeats itself, and a new session would have everything read again.
      if (!isSameSession(get().session, session)) set({ session })
      return
    }
    if (previous) clearCaches(`${apiBase()}:${previous}:`)
    set({ ...initialAccountState(isPhone()), session })
    onOwnerChange()
  }

  /** Starts the client; the desktop app tries again by itself while the network or the service is out. */
  function start() {
    let isStopped = false
    let stopFollowing = () => {}

    async function attempt() {
      const session = await initialize()
      if (isStopped) return
      acceptSession(session)
      set({ ready: true })
      stopFollowing = onSessionChange(acceptSession)
    }

    function stop() {
      isStopped = true
      stopFollowing()
    }

    if (!desktop) {
      attempt().catch((bootError: unknown) => set({ bootError }))
      return { retry: () => location.reload(), stop }
    }

    const recovery = startupRecovery(
      attempt,
      (bootError, bootBusy) => {
        set({ bootError, bootBusy })
        const isFinal = !bootBusy && bootError !== undefined && !recoverableStartupError(bootError)
        if (isFinal) console.warn('Tandelo startup failed', bootError)
      },
      () => !document.hidden && navigator.onLine,
    )
    const retryByItself = () => void recovery.retry(true)
    addEventListener('online', retryByItself)
    document.addEventListener('visibilitychange', retryByItself)
    void recovery.retry()
    return {
      retry: () => void recovery.retry(),
      stop() {
        stop()
        recovery.dispose()
        removeEventListener('online', retryByItself)
        document.removeEventListener('visibilitychange', retryByItself)
      },
    }
  }

  /** Ends the session on this device. The list goes at once, and comes back if the account stays signed in. */
  async function signOut() {
    set({ modal: null, accountMenu: false, storedBots: [], botsLoaded: false, selected: null })
    const closed = closeBrowser().catch(() => {})
    await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, longestBrowserClose))])
    try {
      await endSession()
    } catch (error) {
      context.fail(error)
      await refreshBots().catch(context.fail)
    }
  }

  return { acceptSession, start, signOut }
}

/** A changed name comes with the old token. */
function isSameSession(known: Session | null, session: Session | null) {
  return (
    known?.access_token === session?.access_token &&
    JSON.stringify(known?.user) === JSON.stringify(session?.user)
  )
}
