/*
 * Starts the client and reports in startStore whether it is ready, busy or failed. On the web
 * there is one attempt, and retry reloads the page; in the desktop app startupRecovery runs the
 * attempts, and a returning network or a change of visibility asks for another. The caller gets
 * retry and stop either way.
 */
import { createStore } from 'zustand/vanilla'
import { initialize } from '#renderer/data/client.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { recoverableStartupError, startupRecovery } from '#renderer/data/startup-recovery.ts'

type Start = { ready: boolean; error: unknown; busy: boolean }

/** How far the page has come before anybody can be signed in. */
export const startStore = createStore<Start>(() => ({ ready: false, error: undefined, busy: false }))

/** Starts the client; the desktop app tries again by itself while the network or the service is out. */
export function start() {
  let isStopped = false
  const stop = () => {
    isStopped = true
  }

  async function attempt() {
    await initialize()
    // An attempt under way can't be called back, so after stop its result is dropped here.
    if (!isStopped) startStore.setState({ ready: true })
  }

  if (!desktop) {
    attempt().catch((error: unknown) => startStore.setState({ error }))
    return { retry: () => location.reload(), stop }
  }

  const recovery = startupRecovery(
    attempt,
    (error, busy) => {
      startStore.setState({ error, busy })
      // Errors that may pass, or that come while an attempt is still busy, are not logged.
      const isFinal = !busy && error !== undefined && !recoverableStartupError(error)
      if (isFinal) console.warn('Tandelo startup failed', error)
    },
    () => !document.hidden && navigator.onLine,
  )
  // One abort takes both listeners away.
  const ending = new AbortController()
  const { signal } = ending
  const retryByItself = () => void recovery.retry(true)
  addEventListener('online', retryByItself, { signal })
  document.addEventListener('visibilitychange', retryByItself, { signal })
  void recovery.retry()
  return {
    retry: () => void recovery.retry(),
    stop() {
      stop()
      recovery.dispose()
      ending.abort()
    },
  }
}
