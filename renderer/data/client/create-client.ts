import type { Session } from '@supabase/auth-js'
import type { DesktopBridge } from '#bridge/contract.ts'
import { AnswerError, statusOf } from '#common/answer-error.ts'
import { messageOf } from '#common/message-of.ts'
import { withoutSlash } from '#common/request-path.ts'
import { createConditionalHistory } from '../conditional-history.ts'
import { ownSignOut } from '../own-sign-out.ts'
import { createRecordingAuthBridge } from '../recording-auth.ts'
import { t } from '../texts.ts'
import { isLate, lateError, timeLimits, within } from '../time-limits.ts'
import { ApiRequestError } from './api-request-error.ts'
import { connectionError, createAuthFetch, createBackendFetch, type Fetch } from './backend-fetch.ts'
import { type Backend, storedAccessToken } from './create-backend.ts'
import { readServiceAddresses, requestAddress, type ServiceAddresses } from './service-addresses.ts'

/** How delivery, uploads and live views reach the agent runtime and the upload service. */
export type Transport = {
  base: string
  fetch: Fetch
  /** Waits for a token that holds, and gives a `fetch` that sends at once. */
  ready?: () => Promise<Fetch>
}

type SessionListener = (session: Session | null) => unknown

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
  const sessionListeners = new Set<SessionListener>()
  let addresses = readServiceAddresses(apiUrl, null)
  let initialization: Promise<void> | undefined
  let backend: Backend | undefined
  let session: Session | null = null
  let isStarted = false
  /** By the user's own wish. */
  let hasSignedOut = false
  let requestAttempt = 0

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
    session = await restoreSession(backend)
    isStarted = true
    const handOver = createRecordingAuthBridge(backend.auth, desktop)
    // A session that was refused ends no recording: its user signs in again, and it is sent then.
    sessionListeners.add((current) => (current || hasSignedOut) && handOver(current))
    announceSession(session)
    backend.auth.onAuthStateChange((event, changed) => {
      // The first event repeats what was just read, and is empty when an outage prevents a refresh.
      if (event === 'INITIAL_SESSION') return
      // Another tab renewed the session of who was signed in before, and tells of it late.
      const isOfAnother = session !== null && changed !== null && changed.user.id !== session.user.id
      if (event === 'TOKEN_REFRESHED' && isOfAnother) return
      announceSession(changed)
    })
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
    return initialization.then(() => session)
  }

  function announceSession(changed: Session | null) {
    session = changed
    if (session) {
      hasSignedOut = false
      ownSignOut(session.user.id).forget()
    }
    for (const listener of sessionListeners) tellSession(listener)
  }

  /** Nobody waits for a listener: the auth client holds its own work back until this returns. */
  function tellSession(listener: SessionListener) {
    const told = (async () => listener(session))()
    told.catch((error: unknown) => console.warn('The new session could not be taken over:', error))
  }

  /** Calls `listener` with the session once it is known, and with every later one. */
  function onSession(listener: SessionListener) {
    sessionListeners.add(listener)
    if (isStarted) tellSession(listener)
    return () => {
      sessionListeners.delete(listener)
    }
  }

  /** The hosted backend's client, for sign-in and live rows. Exists once `initialize` has succeeded. */
  function supabase() {
    if (!backend) throw new Error('The client has not started')
    return backend
  }

  /** Ends the session on this device. */
  function signOut() {
    hasSignedOut = true
    if (session) ownSignOut(session.user.id).write(true)
    return supabase().auth.signOut({ scope: 'local' })
  }

  /** The current session; null when signed out. A token that still holds is used while its renewal hangs. */
  async function readSession() {
    const { auth, renewAgain } = supabase()
    const holds = session?.expires_at !== undefined && session.expires_at * 1000 > Date.now()
    if (!holds) renewAgain()
    const read = await within(timeLimits.session, auth.getSession().then(sessionIn), () => {
      if (holds) return session
      throw connectionError()
    })
    // A sign-in in another tab is told before its session can be read from the storage that the tabs share.
    return read ?? session
  }

  /** The session that has taken the refused one's place, here or in another tab. */
  async function readNewer(refused: Session) {
    const known = await readSession()
    return known?.access_token === refused.access_token ? null : known
  }

  /**
   * Renews a session whose token a service refuses. Null when there is nothing newer: where the auth service takes the
   * token, the other one is at fault and would refuse a new one too; where nobody does, the session ends.
   */
  async function replaceSession(refused: Session) {
    const { auth } = supabase()
    const isRefused = (await auth.getUser(refused.access_token)).error !== null
    const known = await readNewer(refused)
    if (known || !isRefused) return known
    const { error } = await within(timeLimits.session, auth.refreshSession(), () => {
      throw connectionError()
    })
    if (isOutage(error)) throw connectionError(error)
    const renewed = await readNewer(refused)
    if (!renewed) await auth.signOut({ scope: 'local' })
    return renewed
  }

  async function sendWhileSignedIn(
    current: Session | null,
    send: (session: Session | null) => Promise<Response>,
  ) {
    const answer = await send(current)
    if (answer.status !== 401 || !current) return answer
    const renewed = await replaceSession(current)
    if (!renewed) return answer
    if (renewed.user.id !== current.user.id) throw new Error('Account changed')
    return send(renewed)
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

type SessionRead = Awaited<ReturnType<Backend['auth']['getSession']>>

/** A user stays signed in when the service is out: only its refusal of the session counts as signed out. */
async function restoreSession(backend: Backend) {
  backend.renewAgain()
  return within(timeLimits.session, backend.auth.getSession().then(sessionIn), () => {
    throw connectionError()
  })
}

/**
 * What the auth client read: nothing when the session is refused, which is no refusal of whatever waits for it. Of an
 * outage it tells no more than the status, so people get our own words for it.
 */
function sessionIn({ data, error }: SessionRead) {
  if (isOutage(error)) throw connectionError(error)
  return data.session
}

const isOutage = (error: Error | null) => error?.name === 'AuthRetryableFetchError'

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
