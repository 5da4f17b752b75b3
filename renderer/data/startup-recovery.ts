import { statusOf } from '#common/answer-error.ts'

export const CONNECTION_MESSAGE = 'Unable to connect to Tandelo. Please try again.'
export const STARTUP_MESSAGE = 'Unable to start Tandelo. Please try again.'

const retryEvery = 30_000
const shortestPause = 5_000

/** Whether a failed start may succeed by itself later: the network or the service was out. */
export function recoverableStartupError(error: unknown) {
  if (!(error instanceof Error)) return false
  const status = statusOf(error)
  if (status !== undefined) return [408, 500, 502, 503, 504].includes(status)
  return (
    ['NetworkError', 'TimeoutError'].includes(error.name) ||
    /fetch failed|failed to fetch|network request failed|network connection.*lost|network error|load failed/i.test(
      error.message,
    )
  )
}

/** Runs the start-up until it succeeds: outages are retried by themselves, everything else waits for the user. */
export function startupRecovery(
  work: () => Promise<unknown>,
  changed: (error: unknown, busy: boolean) => void,
  active: () => boolean = () => true,
) {
  let stopped = false
  let busy = false
  let done = false
  let lastError: unknown
  let lastAttempt = Number.NEGATIVE_INFINITY
  let timer: ReturnType<typeof setTimeout> | undefined

  async function retry(automatic = false) {
    if (stopped || busy || done) return
    if (automatic) {
      const tooSoon = performance.now() - lastAttempt < shortestPause
      if (tooSoon || !recoverableStartupError(lastError) || !active()) return
    }
    clearTimeout(timer)
    busy = true
    lastAttempt = performance.now()
    changed(lastError, true)
    try {
      await work()
      done = true
      lastError = undefined
    } catch (error) {
      lastError = error
    }
    busy = false
    if (stopped) return
    changed(lastError, false)
    if (!done) schedule()
  }

  function schedule() {
    clearTimeout(timer)
    if (stopped || !recoverableStartupError(lastError)) return
    timer = setTimeout(() => {
      if (active()) void retry(true)
      else schedule()
    }, retryEvery)
  }

  function dispose() {
    stopped = true
    clearTimeout(timer)
  }

  return { retry, dispose }
}
