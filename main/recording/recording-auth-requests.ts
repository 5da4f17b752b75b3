import { randomUUID } from 'node:crypto'
import type { RecordingAuthRequest } from '#bridge/contract.ts'
import type { Clock } from '../clock.ts'
import { t } from '../texts.ts'

/** The user must sign in again before this can succeed. */
export class RecordingAuthError extends Error {
  readonly authRequired = true
}

/** Longer tokens aren't ours. */
export const longestToken = 16_384

/** Asks the page for access tokens: it alone keeps the session. */
export class RecordingAuthRequests {
  readonly #send: (request: RecordingAuthRequest) => void
  readonly #clock: Clock
  readonly #timeout: number
  readonly #waiting = new Map<string, { request: RecordingAuthRequest; settle: (token?: string) => void }>()

  constructor(send: (request: RecordingAuthRequest) => void, clock: Clock, timeout = 15_000) {
    this.#send = send
    this.#clock = clock
    this.#timeout = timeout
  }

  /** With `refresh`, the page renews the session first. */
  request(owner: string, refresh: boolean) {
    const id = randomUUID()
    const request = { id, owner, refresh }
    return new Promise<string>((resolve, reject) => {
      const settle = (token?: string, isOutage = false) => {
        endWait()
        this.#waiting.delete(id)
        if (token) resolve(token)
        else reject(Object.assign(new RecordingAuthError('Sign in to continue'), { isOutage }))
      }
      // A page that says nothing is still starting, as after an outage: that passes by itself.
      const endWait = this.#clock.after(this.#timeout, () => settle(undefined, true))
      this.#waiting.set(id, { request, settle })
      try {
        this.#send(request)
      } catch {
        settle()
      }
    })
  }

  /** Asks once more for what is still awaited: the page that was asked may have been loaded anew since. */
  repeat() {
    // One that is still there says so because it renews its session, and needn't do that again.
    for (const { request } of this.#waiting.values()) this.#send({ ...request, refresh: false })
  }

  answer(id: string, owner: string | null, token: string | null) {
    const waiting = this.#waiting.get(id)
    const isTheirs = owner === waiting?.request.owner
    const isValid = typeof token === 'string' && token.length <= longestToken && isTheirs
    waiting?.settle(isValid ? token : undefined)
  }
}

/** Tokens of a recording's owner, for as long as nobody else is signed in. What fails for that waits for their return. */
export function createCredentials(
  requests: Pick<RecordingAuthRequests, 'request'>,
  signedIn: () => string | undefined,
) {
  return async (owner: string, refresh: boolean) => {
    const requireOwner = () => {
      if (signedIn() !== owner) throw new RecordingAuthError(t('Recording account changed.'))
    }
    requireOwner()
    const token = await requests.request(owner, refresh)
    requireOwner()
    return token
  }
}
