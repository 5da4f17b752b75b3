import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { SignInTokens } from '#bridge/contract.ts'
import { t } from '../texts.ts'
import { createSignInCallback } from './sign-in-callback.ts'

const attemptTime = 10 * 60_000

/** Signs the user in through the web app in the system's browser. One attempt runs at a time. */
export class BrowserAuth {
  readonly #webUrl: URL
  readonly #launch: (address: string) => Promise<void>
  readonly #focus: () => void
  #endAttempt: (() => void) | undefined

  /** `launch` opens an address in the system's browser, `focus` brings the app back to the front. */
  constructor(webUrl: string, launch: (address: string) => Promise<void>, focus: () => void) {
    this.#webUrl = new URL(webUrl)
    const { protocol, hostname } = this.#webUrl
    if (protocol !== 'https:' && !(protocol === 'http:' && hostname === '127.0.0.1')) {
      throw new Error('Authentication requires HTTPS')
    }
    this.#launch = launch
    this.#focus = focus
  }

  async start(request: { email: string }): Promise<SignInTokens> {
    const email = readEmail(request)
    this.cancel()

    const state = randomBytes(32).toString('hex')
    const { promise: tokens, resolve, reject } = Promise.withResolvers<SignInTokens>()
    const server = createSignInCallback({
      webOrigin: this.#webUrl.origin,
      state,
      deliver: resolve,
      focus: this.#focus,
    })
    const end = () => {
      clearTimeout(timer)
      server.close()
      server.closeAllConnections()
      // Changes nothing once the tokens have arrived.
      reject(new Error(t('Sign-in expired or was canceled. Please try again.')))
    }
    const timer = setTimeout(end, attemptTime)
    timer.unref()
    this.#endAttempt = end

    const opening = this.#openBrowser(server, state, email).catch(() => {
      // A newer attempt may run by now; it must not end with this one.
      reject(new Error(t('Could not open browser sign-in. Please try again.')))
      end()
    })
    // Whoever cancels doesn't wait for a browser that is slow to open.
    await Promise.race([opening, tokens])
    return tokens
  }

  /** Makes a waiting `start` reject. */
  cancel() {
    this.#endAttempt?.()
    this.#endAttempt = undefined
  }

  async #openBrowser(server: Server, state: string, email: string) {
    server.listen(0, '127.0.0.1')
    await once(server, 'listening')
    const { port } = server.address() as AddressInfo
    const address = new URL(this.#webUrl.origin)
    address.hash = String(
      new URLSearchParams({ callback: `http://127.0.0.1:${port}/callback?state=${state}`, email }),
    )
    await this.#launch(address.href)
  }
}

function readEmail(request: unknown) {
  const email = (request as { email?: unknown } | null | undefined)?.email
  if (typeof email !== 'string' || email.length > 254 || !/^[^\s@]+@[^\s@]+$/.test(email)) {
    throw new Error('Invalid email sign-in request')
  }
  return email.toLowerCase()
}
