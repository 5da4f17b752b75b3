import type { Session } from '@supabase/auth-js'
import type { DesktopBridge } from '#bridge/contract.ts'
import { AnswerError, statusOf } from '#common/answer-error.ts'
import { messageOf } from '#common/message-of.ts'
import { withoutSlash } from '#common/request-path.ts'
import { createConditionalHistory } from '../conditional-history.ts'
import { t } from '../texts.ts'
import { isLate, lateError, timeLimits } from '../time-limits.ts'
import { ApiRequestError } from './api-request-error.ts'
import { connectionError, createAuthFetch, createBackendFetch, type Fetch } from './backend-fetch.ts'
import { type Backend, storedAccessToken } from './create-backend.ts'
import { createSessions } from './create-sessions.ts'
import { readServiceAddresses, requestAddress, type ServiceAddresses } from './service-addresses.ts'

/** How delivery, uploads and live views reach the agent runtime and the upload service. */
export type Transport = {
  base: string
  fetch: Fetch
  /** Waits for a token that holds, and gives a `fetch` that sends at once. */
  ready?: () => Promise<Fetch>
}

type ClientOptions = {
  /** Base of the application API, unless the desktop app names another. */
  apiUrl: string
  /** The main process; undefined in a browser. */
  desktop: Partial<DesktopBridge> | undefined
  fetch: Fetch
  createBackend: (address: string, key: string, options: { global: { fetch: Fetch } }) => Backend
}

/** Its answer is as large as the file. */
const isDownload = (path: string) => path.startsWith('/files/download?')

/** The page's one way to the services: where they are, who is signed in, and every request to them. */
export function createClient({ apiUrl, desktop, fetch, createBackend }: ClientOptions) {
  /** Origins whose last request came to nothing. */
  const silent = new Set<string>()
  const backendFetch = createBackendFetch(fetch, (origin, isWorking) => {
    if (isWorking) silent.delete(origin)
    else silent.add(origin)
  })
  const conditionalHistory = createConditionalHistory()
  const recoveryListeners = new Set<(requestKey: string, attempt: number) => void>()
  let addresses = readServiceAddresses(apiUrl, null)
  let initialization: Promise<void> | undefined
  let backend: Backend | undefined
  let requestAttempt = 0
  const sessions = createSessions(supabase, desktop)
  const { onSession, signOut, readSession, sendWhileSignedIn } = sessions

  async function readConfig(api: string) {
    // On the desktop the platform's own errors decide whether the start is tried again.
    const send = desktop ? fetch : backendFetch
    const answer = await send(`${api}/config`, { signal: AbortSignal.timeout(timeLimits.start) })
    if (!answer.ok) throw new AnswerError(t('Backend is not ready'), answer.status)
    // A network that wants a login first answers with a page of its own.
    const config = await answer.json().catch((error: unknown) => {
      throw error instanceof SyntaxError ? connectionError(error) : error
    })
    return readServiceAddresses(api, config)
  }

  async function start() {
    const api = (await desktop?.config?.())?.apiUrl || addresses.api
    const previous = addresses
    addresses = { ...addresses, api }
    addresses = await readConfig(api)
    const { publicKey } = addresses
    if (!publicKey) throw new Error(t('Run the local backend setup to configure Supabase'))
    // The client of a failed start still refreshes its session; a second one would compete with it.
    if (!backend || previous.backend !== addresses.backend || previous.publicKey !== publicKey) {
      backend = createBackend(addresses.backend, publicKey, { global: { fetch: createAuthFetch(fetch) } })
    }
    await sessions.begin()
  }

  /** Meetings can be recorded without the service: the token tells for whom. They are sent after a start that succeeds. */
  function letRecord() {
    const token = storedAccessToken()
    if (token) desktop?.setRecordingSession?.(token).catch(() => {})
  }

  function initialize(): Promise<Session | null> {
    initialization ??= start().catch((error: unknown) => {
      initialization = undefined
      letRecord()
      throw error
    })
    return initialization.then(sessions.current)
  }

  /** The hosted backend's client, for sign-in and live rows. Exists once `initialize` has succeeded. */
  function supabase() {
    if (!backend) throw new Error('The client has not started')
    return backend
  }

  async function requestApi<Answer = unknown>(
    path: string,
    method = 'GET',
    body?: unknown,
    signal?: AbortSignal,
    /** Refuses to send the request for anybody else; null stands for nobody. */
    expectedOwner?: string | null,
  ): Promise<Answer> {
    await initialize()
    const current = await readSession()
    signal?.throwIfAborted()
    const owner = current?.user.id
    if (expectedOwner !== undefined && expectedOwner !== (owner ?? null)) throw new Error('Account changed')

    const history = conditionalHistory.prepare(owner ? `${addresses.api}:${owner}` : '', path, method)
    requestAttempt += 1
    const attempt = requestAttempt
    const requestKey = `${owner ?? ''}:${method}:${path}`
    const isRead = method === 'GET' && !isDownload(path)
    const limit = AbortSignal.timeout(isRead ? timeLimits.read : timeLimits.change)
    try {
      const answer = await sendWhileSignedIn(current, (session) =>
        backendFetch(requestAddress(addresses, history.path, method), {
          method,
          signal: signal ? AbortSignal.any([signal, limit]) : limit,
          // The browser's cache would hold a read back while an earlier one to the same address hangs.
          cache: 'no-store',
          headers: {
            'Content-Type': 'application/json',
            ...(session && { Authorization: `Bearer ${session.access_token}` }),
          },
          body: body === undefined ? undefined : JSON.stringify(body),
        }),
      )
      if (!answer.ok) throw await readRefusal(answer)
      const json = await readAnswer(answer)
      if (method === 'GET') for (const listener of recoveryListeners) listener(requestKey, attempt)
      return history.accept(json) as Answer
    } catch (caught) {
      const cause = isLate(caught) ? lateError(caught) : caught
      const details = { requestKey, attempt, method, status: statusOf(cause), cause }
      throw new ApiRequestError(messageOf(cause), details)
    }
  }

  /** Calls `listener` after every successful read: one that failed before may have recovered. */
  function onApiRecovery(listener: (requestKey: string, attempt: number) => void) {
    recoveryListeners.add(listener)
    return () => {
      recoveryListeners.delete(listener)
    }
  }

  function sendAs(current: Session | null, input: RequestInfo | URL, init?: RequestInit) {
    return sendWhileSignedIn(current, (session) => {
      const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined))
      if (session) headers.set('Authorization', `Bearer ${session.access_token}`)
      return backendFetch(input, { ...init, headers })
    })
  }

  /** Sends with the token of whoever is signed in. */
  const runtimeFetch: Fetch = async (input, init) => sendAs(await readSession(), input, init)

  /** Sends only while `owner` is signed in. Null when the service has no runtime. */
  function chatTransport(owner: string): Transport | null {
    if (!addresses.runtime) return null
    async function ready(): Promise<Fetch> {
      const current = await readSession()
      if (current?.user.id !== owner) throw new Error('Account changed')
      return (input, init) => sendAs(current, input, init)
    }
    return { base: addresses.runtime, ready, fetch: async (input, init) => (await ready())(input, init) }
  }

  /** Whether a message would arrive now, as far as the page can tell. */
  function isRuntimeReachable() {
    return navigator.onLine && !silent.has(new URL(addresses.runtime).origin)
  }

  function fileUploadTransport(owner: string): Transport | null {
    const transport = chatTransport(owner)
    if (!transport || !addresses.attachmentUpload) return null
    return { ...transport, base: withoutSlash(addresses.attachmentUpload) }
  }

  /** For reading the streams of runs. What changes something is sent through `chatTransport`. */
  function workerTransport(): Transport | null {
    return addresses.runtime ? { base: addresses.runtime, fetch: runtimeFetch } : null
  }

  return {
    initialize,
    onSession,
    supabase,
    signOut,
    readSession,
    requestApi,
    onApiRecovery,
    backendFetch,
    runtimeFetch,
    chatTransport,
    fileUploadTransport,
    workerTransport,
    isRuntimeReachable,
    apiBase: () => addresses.api,
    runtimeUrl: () => addresses.runtime,
    serviceAddresses: (): Readonly<ServiceAddresses> => addresses,
  }
}

/** A network that wants a login first, or a gateway, sends a page of its own and calls it a success. */
async function readAnswer(answer: Response): Promise<unknown> {
  try {
    return await answer.json()
  } catch (error) {
    throw error instanceof SyntaxError
      ? new Error(t('Something went wrong. Please try again.'), { cause: error })
      : error
  }
}

async function readRefusal(answer: Response) {
  const body = await answer.json().catch(() => ({ detail: answer.statusText }))
  const detail: unknown = body?.detail
  const message = typeof detail === 'string' ? detail : (JSON.stringify(detail) ?? '')
  return new AnswerError(message, answer.status)
}
