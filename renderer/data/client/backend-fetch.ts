import { t } from '../texts.ts'

export type Fetch = typeof globalThis.fetch

export const BACKEND_CONNECTION_ERROR =
  'Cannot connect to the Tandelo backend. Check that it is running and try again.'

/** The service couldn't be reached. It has no `status`, and its name tells the start-up that waiting helps. */
export function connectionError(cause: unknown) {
  return Object.assign(new Error(t(BACKEND_CONNECTION_ERROR), { cause }), { name: 'NetworkError' })
}

/** The platform's `fetch` with a text for people when the service can't be reached. */
export function createBackendFetch(fetch: Fetch): Fetch {
  return async (input, init) => {
    try {
      return await fetch(input, init)
    } catch (error) {
      // Whoever ended the request by its signal gets that signal's own reason.
      throw error instanceof TypeError ? connectionError(error) : error
    }
  }
}

/**
 * For the auth client, which signs the user out when a refresh of an expired token is refused. Only the auth
 * service itself may refuse: a busy service, or a page that some gateway sends instead, is an outage.
 */
export function createAuthFetch(fetch: Fetch): Fetch {
  return async (input, init) => {
    const answer = await fetch(input, init)
    const address = input instanceof Request ? input.url : `${input}`
    const isRefresh = address.includes('/auth/v1/token?grant_type=refresh_token')
    if (!isRefresh || answer.status < 400 || answer.status >= 500) return answer
    const isBusy = [408, 425, 429].includes(answer.status)
    const isJson = answer.headers.get('Content-Type')?.includes('json')
    return isBusy || !isJson ? new Response(answer.body, { status: 503 }) : answer
  }
}
