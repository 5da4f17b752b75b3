import { AnswerError } from '#common/answer-error.ts'
import type { Clock } from '../../clock.ts'

const longestRequest = 20_000
const noAnswer = 'The meeting service does not answer.'

export type Fetch = (url: string, init?: RequestInit) => Promise<Response>

type Options = {
  apiUrl: string
  credentials: (refresh: boolean) => Promise<string>
  clock: Clock
  fetch: Fetch
}

/** Asks the application API in the owner's name. An expired token is renewed once. */
export function createMeetingRequests({ apiUrl, credentials, clock, fetch }: Options) {
  async function send(path: string, { body, method = body ? 'POST' : 'GET' }: ApiRequest, refresh: boolean) {
    const token = await credentials(refresh)
    const patience = new AbortController()
    const stopWaiting = clock.after(longestRequest, () => patience.abort(new Error(noAnswer)))
    try {
      const answer = await fetch(apiUrl + path, {
        method,
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body: body && JSON.stringify(body),
        signal: patience.signal,
      })
      // The limit holds for the answer's body, too.
      return { status: answer.status, ok: answer.ok, text: await answer.text() }
    } finally {
      stopWaiting()
    }
  }

  return async function api(path: string, request: ApiRequest = {}): Promise<unknown> {
    let answer = await send(path, request, false)
    if (answer.status === 401) answer = await send(path, request, true)
    if (!answer.ok) throw new AnswerError(detailOf(answer.text) ?? 'Meeting request failed', answer.status)
    try {
      return answer.text ? JSON.parse(answer.text) : undefined
    } catch {
      // Where a network wants its own sign-in first, another page comes in the answer's place.
      throw new Error(noAnswer)
    }
  }
}

type ApiRequest = { body?: object; method?: string }

export type Api = ReturnType<typeof createMeetingRequests>

function detailOf(text: string) {
  try {
    const { detail } = Object(JSON.parse(text))
    return typeof detail === 'string' && detail ? detail : undefined
  } catch {
    // A page of some server on the way: nothing for people to read.
    return undefined
  }
}
