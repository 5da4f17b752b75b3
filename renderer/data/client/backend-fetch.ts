import { backoff } from '#common/backoff.ts'
import { t } from '../texts.ts'
import { isLate, timeLimits } from '../time-limits.ts'

export type Fetch = typeof globalThis.fetch

export const BACKEND_CONNECTION_ERROR =
  'Cannot connect to the Tandelo backend. Check that it is running and try again.'

/** The service couldn't be reached. It has no `status`, and its name tells the start-up that waiting helps. */
export function connectionError(cause?: unknown) {
  return Object.assign(new Error(t(BACKEND_CONNECTION_ERROR), { cause }), { name: 'NetworkError' })
}

/**
 * The platform's `fetch` with a text for people when the service can't be reached. `observe` is told of each request
 * whether its service is at work.
 */
export function createBackendFetch(
  fetch: Fetch,
  observe: (origin: string, isWorking: boolean) => void,
): Fetch {
  return async (input, init) => {
    const { origin } = new URL(input instanceof Request ? input.url : input)
    try {
      const answer = await fetch(input, init)
      observe(origin, answer.status < 500)
      return answer
    } catch (error) {
      const isOut = error instanceof TypeError
      if (isOut || isLate(error)) observe(origin, false)
      // Whoever ended the request by its signal gets that signal's own reason.
      throw isOut ? connectionError(error) : error
    }
  }
}

const renewalPauses = { base: 500, cap: 5_000, doublings: 4 }
/** The auth client repeats what fails earlier, after pauses that nothing can end. */
const longestRenewal = 30_000

/**
 * For the auth client, which signs the user out when a refresh of an expired token is refused. Only the auth
 * service itself may refuse: a busy service, or a page that some gateway sends instead, is an outage. An outage is
 * sat out here, because everything else waits for the new token.
 */
export function createAuthFetch(fetch: Fetch): Fetch {
  const fetchWhole: Fetch = async (input, init) => {
    const answer = await fetch(input, { ...init, signal: AbortSignal.timeout(timeLimits.session) })
    const { status, statusText, headers } = answer
    return new Response(endByOwnClock(await answer.text()) || null, { status, statusText, headers })
  }

  async function renew(...request: Parameters<Fetch>) {
    const end = Date.now() + longestRenewal
    for (let attempt = 0; ; attempt += 1) {
      const isLast = Date.now() >= end
      try {
        const answer = await fetchWhole(...request)
        if (!isOutage(answer)) return answer
        if (isLast) return new Response(null, { status: 503 })
      } catch (error) {
        if (isLast) throw error
      }
      await pauseUntilOnline(backoff(attempt, renewalPauses))
    }
  }

  return (input, init) => {
    const address = input instanceof Request ? input.url : `${input}`
    const isRenewal = address.includes('/auth/v1/token?grant_type=refresh_token')
    return isRenewal ? renew(input, init) : fetchWhole(input, init)
  }
}

/**
 * The client looks at this computer's clock for the end of a session. Where that is hours ahead of the service's, each
 * request would renew the token first.
 */
function endByOwnClock(answer: string) {
  const session = /"expires_in":\s*(\d+)/.exec(answer)
  const end = Math.floor(Date.now() / 1000) + Number(session?.[1])
  return session ? answer.replace(/"expires_at":\s*\d+/, `"expires_at":${end}`) : answer
}

function isOutage({ status, headers }: Response) {
  const isJson = headers.get('Content-Type')?.includes('json')
  return status >= 500 || (status >= 400 && (!isJson || [408, 425, 429].includes(status)))
}

/** Ends early when the network is back. */
function pauseUntilOnline(pause: number) {
  return new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer)
      removeEventListener('online', end)
      resolve()
    }
    const timer = setTimeout(end, pause)
    addEventListener('online', end)
  })
}
