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
 * service itself may refuse: a busy service, or what some gateway answers instead, is an outage. An outage is sat out
 * here, because everything else waits for the new token.
 */
export function createAuthFetch(fetch: Fetch): Fetch {
  async function read(...[input, init]: Parameters<Fetch>) {
    const answer = await fetch(input, { ...init, signal: AbortSignal.timeout(timeLimits.session) })
    return { answer, text: await answer.text() }
  }

  async function renew(...request: Parameters<Fetch>) {
    const end = Date.now() + longestRenewal
    for (let attempt = 0; ; attempt += 1) {
      const isLast = Date.now() >= end
      try {
        const { answer, text } = await read(...request)
        if (isOwnAnswer(answer, text)) return whole(answer, text)
        if (isLast) return noAnswer()
      } catch (error) {
        if (isLast) throw error
      }
      await pauseUntilOnline(backoff(attempt, renewalPauses))
    }
  }

  return async (input, init) => {
    const address = input instanceof Request ? input.url : `${input}`
    if (address.includes('/auth/v1/token?grant_type=refresh_token')) return renew(input, init)
    const { answer, text } = await read(input, init)
    // The client keeps whatever comes for the user, and an account without an id is nobody's.
    const isNobody = answer.ok && address.endsWith('/auth/v1/user') && !text.includes('"id"')
    return isNobody ? noAnswer() : whole(answer, text)
  }
}

/** What the auth client takes for an outage. */
const noAnswer = () => new Response(null, { status: 503 })

/**
 * The answer as the auth client gets it. Without the service's own end of a session, the client reckons it from this
 * computer's clock, which it also looks at later. Where that is hours ahead, each request would renew the token first.
 */
function whole({ status, statusText, headers }: Response, text: string) {
  const body = text.replace(/"expires_at":\s*\d+/, '"expires_at":null')
  return new Response(body || null, { status, statusText, headers })
}

/** Whether the auth service itself gives a new session, or refuses it and says why, in one of its versions' words. */
function isOwnAnswer({ ok, status, headers }: Response, text: string) {
  if (!headers.get('Content-Type')?.includes('json')) return false
  if (ok) return text.includes('"access_token"')
  return status < 500 && ![408, 425, 429].includes(status) && /"(error|error_code|code)":\s*"/.test(text)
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
