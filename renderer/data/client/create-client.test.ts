import { afterEach, expect, test, vi } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { isFinalRefusal } from '#common/answer-error.ts'
import { ownSignOut } from '../own-sign-out.ts'
import { BACKEND_CONNECTION_ERROR } from './backend-fetch.ts'
import { createBackend } from './create-backend.ts'
import { createClient } from './create-client.ts'

type Answer = (url: string, init: RequestInit) => Response | Promise<Response> | undefined

const json = (body: unknown, status = 200) => Response.json(body, { status })
const unreachable = () => {
  throw new TypeError('Failed to fetch')
}

let backends = 0

function sessionOf(user: string, { expired = false } = {}) {
  const expires_at = Math.floor(Date.now() / 1000) + (expired ? -60 : 3600)
  const refresh_token = `refresh-${user}`
  return {
    access_token: `token-${user}`,
    refresh_token,
    token_type: 'bearer',
    expires_in: 3600,
    expires_at,
    user: { id: user },
  }
}

/** A client on a service that answers as `answer` says, with the real auth client and its real storage. */
function startClient({
  answer = () => undefined,
  config = {},
  session,
  desktop,
}: {
  answer?: Answer
  config?: Record<string, string>
  session?: ReturnType<typeof sessionOf>
  desktop?: Partial<DesktopBridge>
} = {}) {
  const backend = `backend${++backends}`
  const storageKey = `sb-${backend}-auth-token`
  if (session) localStorage.setItem(storageKey, JSON.stringify(session))
  const backendCreated = vi.fn(createBackend)
  const requests: { method: string; url: string; headers: Headers; body: unknown }[] = []
  const client = createClient({
    apiUrl: 'http://api',
    desktop,
    createBackend: backendCreated,
    async fetch(input, init = {}) {
      const url = `${input}`
      requests.push({
        method: init.method ?? 'GET',
        url,
        headers: new Headers(init.headers),
        body: init.body,
      })
      const given = answer(url, init)
      if (given) return given
      if (!url.endsWith('/config')) return json({ url })
      return json({ supabase_url: `http://${backend}.test`, supabase_anon_key: 'key', ...config })
    },
  })
  return {
    ...client,
    requests,
    createBackend: backendCreated,
    storageKey,
    storedSession: () => localStorage.getItem(storageKey),
  }
}

/** Every service's answer to a token that holds no longer. */
function refuseOld(url: string, headers?: HeadersInit) {
  if (url.endsWith('/config') || new Headers(headers).get('Authorization') === 'Bearer fresh')
    return undefined
  return json({ error_code: 'bad_jwt', detail: 'Expired' }, 401)
}

/** Lets faked time pass until `work` has ended: the auth client repeats a failed refresh for half a minute. */
async function outlast<Result>(work: Promise<Result>) {
  let isRunning = true
  const ended = work.then(
    (value) => ({ value, error: undefined }),
    (error: unknown) => ({ value: undefined, error }),
  )
  void ended.then(() => {
    isRunning = false
  })
  while (isRunning) await vi.advanceTimersByTimeAsync(1_000)
  return ended
}

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  localStorage.clear()
})

test('starts once for all callers, and anew after a failure', async () => {
  let isOut = true
  const { initialize, requests } = startClient({ answer: () => (isOut ? json({}, 503) : undefined) })
  const failures = await Promise.allSettled([initialize(), initialize()])
  expect(failures).toMatchObject([
    { reason: { message: 'Backend is not ready', status: 503 } },
    { reason: { message: 'Backend is not ready', status: 503 } },
  ])
  isOut = false
  expect(await initialize()).toBeNull()
  expect(requests.map(({ url }) => url)).toEqual(['http://api/config', 'http://api/config'])
})

test('takes a web page in place of the configuration for an outage', async () => {
  const { initialize } = startClient({ answer: () => new Response('<!doctype html>') })
  await expect(initialize()).rejects.toMatchObject({
    name: 'NetworkError',
    message: BACKEND_CONNECTION_ERROR,
  })
})

test('tells the user of the web app what is wrong, and the desktop’s recovery what the platform said', async () => {
  await expect(startClient({ answer: unreachable }).initialize()).rejects.toThrow(BACKEND_CONNECTION_ERROR)
  const desktop = { config: async () => ({ apiUrl: 'http://own-api', version: '1' }) }
  const onDesktop = startClient({ answer: unreachable, desktop })
  await expect(onDesktop.initialize()).rejects.toThrow('Failed to fetch')
  expect(onDesktop.requests[0]?.url).toBe('http://own-api/config')
  await expect(startClient({ config: { supabase_anon_key: '' } }).initialize()).rejects.toThrow(
    'Run the local backend setup to configure Supabase',
  )
})

test.each<[string, () => Response]>([
  ['can’t be reached', unreachable],
  ['is busy', () => json({ msg: 'Too many requests' }, 429)],
  ['is hidden by a gateway', () => new Response('<h1>Forbidden</h1>', { status: 403 })],
  ['is behind a gateway that refuses everybody', () => json({ code: 401, message: 'Unauthorized' }, 401)],
  ['answers with nothing', () => json({})],
])('keeps a user signed in while the auth service %s', async (_, answer) => {
  vi.useFakeTimers()
  let isOut = true
  const { initialize, storedSession, createBackend } = startClient({
    session: sessionOf('ada', { expired: true }),
    answer(url) {
      if (!url.includes('/token')) return undefined
      return isOut ? answer() : json({ ...sessionOf('ada'), access_token: 'renewed' })
    },
  })
  const { error } = await outlast(initialize())
  expect(error).toMatchObject({ name: 'NetworkError', message: BACKEND_CONNECTION_ERROR })
  expect(error).not.toHaveProperty('status')
  expect(storedSession()).toContain('refresh-ada')

  // Longer than the auth client tries by itself.
  await vi.advanceTimersByTimeAsync(45_000)
  isOut = false
  expect(await outlast(initialize())).toMatchObject({ value: { access_token: 'renewed' } })
  // Two of them would renew one session against each other.
  expect(createBackend).toHaveBeenCalledOnce()
})

test('goes on at once after an outage that outlasted the session', async () => {
  vi.useFakeTimers()
  let isOut = true
  const { initialize, requestApi } = startClient({
    session: sessionOf('ada'),
    answer: (url) => (url.includes('/token') ? (isOut ? unreachable() : json(sessionOf('ada'))) : undefined),
  })
  await initialize()
  vi.setSystemTime(Date.now() + 7_200_000)
  const reading = outlast(requestApi('/bots'))
  expect((await reading).error).toMatchObject({ message: BACKEND_CONNECTION_ERROR })
  isOut = false
  const back = requestApi('/bots')
  dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(0)
  expect(await back).toMatchObject({ url: 'http://api/bots' })
})

test.each([
  { error_code: 'refresh_token_not_found', msg: 'Invalid' },
  { code: 'refresh_token_not_found', message: 'Invalid' },
  { error: 'invalid_grant', error_description: 'Invalid' },
])('starts signed out when the auth service refuses the session with %o', async (refusal) => {
  const { initialize, storedSession } = startClient({
    session: sessionOf('ada', { expired: true }),
    answer: (url) => (url.includes('/token') ? json(refusal, 400) : undefined),
  })
  expect(await initialize()).toBeNull()
  expect(storedSession()).toBeNull()
})

test('a sign-out that the page was closed in counts until its user signs in again', async () => {
  ownSignOut('ada').write('begun')
  const session = sessionOf('ada')
  const { initialize, storageKey } = startClient({ session })
  await initialize()
  expect(ownSignOut('ada').read()).toBe('begun')
  const otherTab = new BroadcastChannel(storageKey)
  // As it does whenever a tab is shown again.
  otherTab.postMessage({ event: 'SIGNED_IN', session })
  otherTab.postMessage({ event: 'SIGNED_OUT', session: null })
  await expect.poll(() => ownSignOut('ada').read()).toBe('done')
  otherTab.postMessage({ event: 'SIGNED_IN', session })
  otherTab.close()
  await expect.poll(() => ownSignOut('ada').read()).toBeUndefined()
})

test('a link to the app signs nobody in', async () => {
  const { initialize, storedSession } = startClient({
    session: sessionOf('ada'),
    answer: (url) => (url.endsWith('/user') ? json({ id: 'eve' }) : undefined),
  })
  const address = location.href
  const session = 'access_token=token-eve&refresh_token=refresh-eve&expires_in=3600&token_type=bearer'
  history.replaceState(null, '', `#${session}`)
  try {
    expect(await initialize()).toMatchObject({ user: { id: 'ada' } })
    expect(storedSession()).toContain('refresh-ada')
  } finally {
    history.replaceState(null, '', address)
  }
})

test('tells people of an outage when a session can’t be renewed', async () => {
  vi.useFakeTimers()
  const { initialize, requestApi, chatTransport } = startClient({
    session: sessionOf('ada'),
    config: { runtime_url: 'http://runtime' },
    answer: (url) => (url.includes('/token') ? new Response('', { status: 503 }) : undefined),
  })
  await initialize()
  vi.setSystemTime(Date.now() + 7_200_000)
  for (const send of [() => requestApi('/bots'), () => chatTransport('ada')?.fetch('http://runtime/x')]) {
    const { error } = await outlast(Promise.resolve(send()))
    expect(error).toMatchObject({ name: 'NetworkError', message: BACKEND_CONNECTION_ERROR })
  }
})

test('a session that can’t be renewed refuses no message', async () => {
  const { initialize, chatTransport } = startClient({
    session: sessionOf('ada'),
    config: { runtime_url: 'http://runtime' },
    answer: (url) =>
      url.includes('/token') ? json({ error_code: 'refresh_token_not_found' }, 400) : undefined,
  })
  await initialize()
  vi.setSystemTime(Date.now() + 7_200_000)
  const refusal = await chatTransport('ada')
    ?.ready?.()
    .catch((error) => error)
  expect(refusal).toEqual(new Error('Account changed'))
  expect(isFinalRefusal(refusal)).toBe(false)
})

test.each([
  ['goes on with a fresh token', true, 'ada'],
  ['ends when there is no fresh token', false, null],
])('a session whose token nobody takes any more %s', async (_, isRenewed, owner) => {
  const { initialize, requestApi, readSession } = startClient({
    session: sessionOf('ada'),
    answer(url, { headers }) {
      if (url.endsWith('/logout?scope=local')) return json({}, 403)
      if (url.includes('/token'))
        return isRenewed
          ? json({ ...sessionOf('ada'), access_token: 'fresh' })
          : json({ error_code: 'refresh_token_not_found', msg: 'Invalid' }, 400)
      return refuseOld(url, headers)
    },
  })
  await initialize()
  const reading = requestApi('/bots')
  if (isRenewed) expect(await reading).toEqual({ url: 'http://api/bots' })
  else await expect(reading).rejects.toMatchObject({ status: 401 })
  expect((await readSession())?.user.id ?? null).toBe(owner)
})

test('asks for no new token while the auth service takes the one that another refuses', async () => {
  const { requestApi, requests, readSession } = startClient({
    session: sessionOf('ada'),
    answer(url) {
      if (url.includes('/token')) return json({ ...sessionOf('ada'), access_token: crypto.randomUUID() })
      if (url.endsWith('/user')) return json({ id: 'ada' })
      return url.endsWith('/bots') ? json({ detail: 'Unknown user' }, 401) : undefined
    },
  })
  for (let read = 0; read < 3; read += 1)
    await expect(requestApi('/bots')).rejects.toMatchObject({ status: 401 })
  expect(requests.filter(({ url }) => url.includes('/token'))).toHaveLength(0)
  expect(await readSession()).toMatchObject({ access_token: 'token-ada' })
})

test('takes over the session that another tab has renewed meanwhile', async () => {
  const renewed = { ...sessionOf('ada'), access_token: 'fresh', refresh_token: 'next' }
  const { requestApi, storageKey, storedSession } = startClient({
    session: sessionOf('ada'),
    answer(url, { headers }) {
      if (url.includes('/token')) {
        localStorage.setItem(storageKey, JSON.stringify(renewed))
        return json({ error_code: 'refresh_token_already_used', msg: 'Already Used' }, 400)
      }
      return refuseOld(url, headers)
    },
  })
  expect(await requestApi('/bots')).toEqual({ url: 'http://api/bots' })
  expect(storedSession()).toContain('next')
})

test('sends a message with a fresh token when the runtime takes the old one no longer', async () => {
  const { initialize, chatTransport } = startClient({
    session: sessionOf('ada'),
    config: { runtime_url: 'http://runtime' },
    answer(url, { headers }) {
      if (url.includes('/token')) return json({ ...sessionOf('ada'), access_token: 'fresh' })
      return refuseOld(url, headers)
    },
  })
  await initialize()
  const answer = await chatTransport('ada')?.fetch('http://runtime/x', { method: 'POST', body: 'Hello' })
  expect(answer?.status).toBe(200)
})

test('renews a session once, also when the computer’s clock is hours ahead of the service’s', async () => {
  const issued = { ...sessionOf('ada'), expires_at: Math.floor(Date.now() / 1000) - 3600 }
  const { requestApi, requests } = startClient({
    session: issued,
    answer: (url) => (url.includes('/token') ? json(issued) : undefined),
  })
  for (const path of ['/bots', '/meetings', '/people']) await requestApi(path)
  expect(requests.filter(({ url }) => url.includes('/token'))).toHaveLength(1)
})

test('a session that ends by itself ends no recording', async () => {
  const setRecordingSession = vi.fn(async (_token: string | null) => {})
  const { initialize, supabase } = startClient({
    session: sessionOf('ada'),
    desktop: { setRecordingSession },
  })
  await initialize()
  await supabase().auth.signOut({ scope: 'local' })
  expect(setRecordingSession.mock.calls).toEqual([['token-ada']])
})

test('a start without the service still tells the main process for whom it records', async () => {
  const setRecordingSession = vi.fn(async (_token: string | null) => {})
  const desktop = { setRecordingSession }
  const { initialize } = startClient({ session: sessionOf('ada'), desktop, answer: unreachable })
  await expect(initialize()).rejects.toThrow('Failed to fetch')
  expect(setRecordingSession.mock.calls).toEqual([['token-ada']])
})

test('tells listeners and the main process who is signed in', async () => {
  const setRecordingSession = vi.fn(async (_token: string | null) => {})
  const desktop = { setRecordingSession }
  const { initialize, onSession, supabase, signOut } = startClient({ session: sessionOf('ada'), desktop })
  const owners: unknown[] = []
  const stop = onSession((session) => owners.push(session?.user.id ?? null))
  expect(owners).toEqual([])
  await initialize()
  const late = vi.fn()
  onSession(late)
  expect(late).toHaveBeenCalledWith(expect.objectContaining({ access_token: 'token-ada' }))
  await signOut()
  expect(owners).toEqual(['ada', null])
  expect(setRecordingSession.mock.calls).toEqual([['token-ada'], [null]])
  stop()
  await supabase()
    .auth.setSession({ access_token: 'x.e30.x', refresh_token: '' })
    .catch(() => {})
  expect(owners).toEqual(['ada', null])
})

test('acts for who signed in in another tab at once', async () => {
  const { initialize, onSession, requestApi, requests, storageKey } = startClient()
  await initialize()
  const told = vi.fn()
  onSession(told)
  const session = sessionOf('ben')
  const otherTab = new BroadcastChannel(storageKey)
  otherTab.postMessage({ event: 'SIGNED_IN', session })
  otherTab.close()
  await expect.poll(() => told).toHaveBeenLastCalledWith(session)
  await requestApi('/bots')
  expect(requests.at(-1)?.headers.get('Authorization')).toBe('Bearer token-ben')
})

test('stays with who signed in here when another tab tells late of a renewal', async () => {
  const { initialize, storageKey, onSession } = startClient({ session: sessionOf('ada') })
  await initialize()
  const seen: unknown[] = []
  onSession((current) => seen.push(current?.user.id))
  const otherTab = new BroadcastChannel(storageKey)
  otherTab.postMessage({ event: 'SIGNED_IN', session: sessionOf('bob') })
  otherTab.postMessage({ event: 'TOKEN_REFRESHED', session: sessionOf('ada') })
  otherTab.postMessage({ event: 'TOKEN_REFRESHED', session: sessionOf('bob') })
  await expect.poll(() => seen).toEqual(['ada', 'bob', 'bob'])
  otherTab.close()
})

test('sends the user’s token and the body as JSON', async () => {
  const { requestApi, requests } = startClient({ session: sessionOf('ada') })
  await requestApi('/settings', 'PATCH', { theme: 'dark' })
  const sent = requests.at(-1)
  expect(sent).toMatchObject({ method: 'PATCH', url: 'http://api/settings', body: '{"theme":"dark"}' })
  expect(sent?.headers.get('Authorization')).toBe('Bearer token-ada')

  const signedOut = startClient()
  await signedOut.requestApi('/settings')
  expect(signedOut.requests.at(-1)?.headers.has('Authorization')).toBe(false)
})

const services = { functions_url: 'http://functions', browser_service_url: 'http://browser/' }
test.each([
  ['POST', '/account/initialize', services, 'http://functions/provision-user'],
  ['DELETE', '/account', services, 'http://functions/deprovision-user'],
  ['DELETE', '/account', {}, 'http://api/account'],
  ['GET', '/account', services, 'http://api/account'],
  ['GET', '/bots/b/computer/status', services, 'http://browser/bots/b/computer/status'],
  [
    'POST',
    '/bots/b/computer/connect?viewer=url',
    services,
    'http://browser/bots/b/computer/connect?viewer=url',
  ],
  ['POST', '/computer/viewer?bot_id=b', services, 'http://browser/computer/viewer?bot_id=b'],
  ['POST', '/computer/viewer?bot_id=b', {}, 'http://api/computer/viewer?bot_id=b'],
  ['GET', '/bots/b/computer/connect', services, 'http://api/bots/b/computer/connect'],
  ['POST', '/bots/b/computer/status', services, 'http://api/bots/b/computer/status'],
])('sends %s %s to the service that has it', async (method, path, config, url) => {
  const { requestApi, requests } = startClient({ config })
  await requestApi(path, method)
  expect(requests.at(-1)?.url).toBe(url)
})

test.each<[string, Answer, { message: string; status?: number }]>([
  ['a text', () => json({ detail: 'No such bot' }, 404), { message: 'No such bot', status: 404 }],
  ['an object', () => json({ detail: { field: 'x' } }, 422), { message: '{"field":"x"}', status: 422 }],
  ['nothing', () => json({}, 500), { message: '', status: 500 }],
  [
    'no JSON',
    () => new Response('?', { status: 502, statusText: 'Bad Gateway' }),
    { message: 'Bad Gateway', status: 502 },
  ],
  [
    'the page of a network that wants a login first',
    () => new Response('<!doctype html>'),
    { message: 'Something went wrong. Please try again.' },
  ],
  ['no connection', unreachable, { message: BACKEND_CONNECTION_ERROR }],
])('reports a request that fails with %s', async (_, answer, expected) => {
  const { requestApi } = startClient({
    session: sessionOf('ada'),
    answer: (url, init) => (url.endsWith('/bots') ? answer(url, init) : undefined),
  })
  const error = await requestApi('/bots').catch((thrown: unknown) => thrown)
  expect(error).toMatchObject({
    name: 'ApiRequestError',
    requestKey: 'ada:GET:/bots',
    attempt: 1,
    method: 'GET',
    ...expected,
  })
  expect('status' in (error as object)).toBe('status' in expected)
})

test.each([
  ['renews the session', '/token', BACKEND_CONNECTION_ERROR],
  ['is read', '/bots', 'The backend took too long to respond.'],
])('waits for no answer for ever: one that %s', async (_, hanging, message) => {
  vi.useFakeTimers()
  // Real limits of the platform don't follow a faked clock.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((limit) => {
    const controller = new AbortController()
    setTimeout(() => controller.abort(new DOMException('signal timed out', 'TimeoutError')), limit)
    return controller.signal
  })
  let isHanging = true
  const { initialize, requestApi } = startClient({
    session: sessionOf('ada'),
    answer(url, { signal }) {
      if (!url.includes(hanging) || !isHanging)
        return url.includes('/token') ? json(sessionOf('ada')) : undefined
      return new Promise<Response>((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason))
      })
    },
  })
  await initialize()
  vi.setSystemTime(Date.now() + 7_200_000)
  const { error } = await outlast(requestApi('/bots'))
  expect(error).toMatchObject({ message })
  isHanging = false
  expect(await outlast(requestApi('/bots'))).toMatchObject({ value: { url: 'http://api/bots' } })
})

test('lets a later success be recognised as the recovery of a failed read', async () => {
  let isOut = true
  const { requestApi, onApiRecovery } = startClient({
    answer: (url) => (url.endsWith('/bots') && isOut ? new Response('no JSON') : undefined),
  })
  const recovered = vi.fn()
  const stop = onApiRecovery(recovered)
  const error = await requestApi('/bots').catch((thrown) => thrown)
  expect(error).toMatchObject({ requestKey: ':GET:/bots', attempt: 1 })
  isOut = false
  await requestApi('/bots', 'POST')
  expect(recovered).not.toHaveBeenCalled()
  await requestApi('/bots')
  expect(recovered.mock.calls).toEqual([[':GET:/bots', 3]])
  stop()
  await requestApi('/bots')
  expect(recovered).toHaveBeenCalledOnce()
})

test('sends nothing in another user’s name or after the caller gave up', async () => {
  const runtime = { runtime_url: 'http://runtime', attachment_upload_url: 'http://uploads/' }
  const { chatTransport, fileUploadTransport, initialize, requestApi, requests, workerTransport } =
    startClient({
      session: sessionOf('ada'),
      config: runtime,
    })
  expect(chatTransport('ada')).toBeNull()
  await initialize()
  const sent = requests.length
  await expect(requestApi('/insights', 'POST', {}, undefined, 'bob')).rejects.toThrow('Account changed')
  await expect(chatTransport('bob')?.fetch('http://runtime/x')).rejects.toThrow('Account changed')
  const gaveUp = AbortSignal.abort(new Error('Gave up'))
  await expect(requestApi('/bots', 'GET', undefined, gaveUp)).rejects.toThrow('Gave up')
  expect(requests).toHaveLength(sent)

  expect([chatTransport('ada')?.base, workerTransport()?.base]).toEqual(['http://runtime', 'http://runtime'])
  expect(fileUploadTransport('ada')?.base).toBe('http://uploads')
  await chatTransport('ada')?.fetch('http://runtime/x', { method: 'POST', headers: { 'X-Own': '1' } })
  expect(Object.fromEntries(requests.at(-1)?.headers ?? [])).toEqual({
    authorization: 'Bearer token-ada',
    'x-own': '1',
  })
})
