/*
 * Puts the local service under faulty traffic and checks what a client sees and what the service
 * did all the same. Faults are queued on the service handle, then real HTTP requests run into
 * them, and the request log and the account's bots show how far each one got. A new service for
 * each test keeps queued faults, the log and accounts from leaking into the next.
 */
import { createServer } from 'node:http'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type LocalService, startLocalService } from './service.ts'

let service: LocalService
beforeEach(async () => {
  service = await startLocalService({ port: 0, print: () => undefined })
})
// The last test closes the service itself, so close has to bear a second call.
afterEach(() => service.close())

/**
 * Signing in is a direct call and leaves no entry in the request log, which the tests count on.
 * The headers come after the spread, so headers given in `init` are replaced.
 */
function ask(path: string, init: RequestInit = {}) {
  const { access_token } = service.signIn('anna@example.com')
  return fetch(`${service.apiUrl}${path}`, {
    ...init,
    headers: { authorization: `Bearer ${access_token}`, 'content-type': 'application/json' },
  })
}

/**
 * The test picks the id, so it can look for the bot even when no answer ever came.
 */
const createBot = (id: string, signal?: AbortSignal) =>
  ask('/bots', { method: 'POST', signal, body: JSON.stringify({ id, name: 'Scout', assignment: '' }) })

test('the next answers can be spoiled, in the order that was asked for', async () => {
  // This rule counts 2, 1, 0 and removes itself with the second request. The rule added after it
  // gets its turn with the third, and the fourth request reaches the real route.
  service.next('GET /config', { status: 503 }, 2)
  service.next('GET /config', { body: '<html>' })
  const seen: unknown[] = []
  for (let count = 0; count < 4; count += 1) {
    const answer = await ask('/config')
    seen.push([answer.status, (await answer.text()).slice(0, 6)])
  }
  expect(seen).toEqual([
    [503, '{"deta'],
    [503, '{"deta'],
    [200, '<html>'],
    [200, '{"func'],
  ])
})

test('a connection is cut before the service acts, or after', async () => {
  const [lost, kept] = [crypto.randomUUID(), crypto.randomUUID()]
  service.next('POST /bots', { drop: 'request' })
  await expect(createBot(lost)).rejects.toThrow()
  service.next('POST /bots', { drop: 'answer' })
  await expect(createBot(kept)).rejects.toThrow()
  // Read straight from the world, because neither client got an answer that could tell.
  const created = service.world.accountOf('anna@example.com').bots.map(({ id }) => id)
  expect([lost, kept].map((id) => created.includes(id))).toEqual([false, true])
  expect(service.requests().map(({ body, status }) => [body, status])).toEqual([
    [expect.objectContaining({ id: lost }), undefined],
    [expect.objectContaining({ id: kept }), undefined],
  ])
})

test('a client is left waiting: before the service acts, after, or in the middle of the answer', async () => {
  const kinds = ['request', 'answer', 'half'] as const
  const ids = kinds.map(() => crypto.randomUUID())
  const heard: string[] = []
  for (const [index, silence] of kinds.entries()) {
    service.next('POST /bots', { silence })
    const leaving = new AbortController()
    // `heard` fills when the headers arrive; reading the text then waits for the rest of the body.
    const answer = createBot(ids[index] ?? '', leaving.signal).then((response) => {
      heard.push(silence)
      return response.text()
    })
    // Leaving before the request is logged could cancel it before the service has seen it.
    await expect.poll(() => service.requests().length).toBe(index + 1)
    // Half an answer brings the status and headers, so fetch resolves and the abort has to strike
    // while the body is being read.
    if (silence === 'half') await expect.poll(() => heard).toEqual(['half'])
    leaving.abort(new Error('Waited long enough'))
    await expect(answer).rejects.toThrow('Waited long enough')
  }
  const created = () => service.world.accountOf('anna@example.com').bots.map(({ id }) => id)
  // Polled, since a request is logged before its bot is made and the client may have left in
  // between.
  await expect.poll(() => ids.map((id) => created().includes(id))).toEqual([false, true, true])
})

test('a held answer waits for its release, and a rule decides for every request until it is removed', async () => {
  let isAnswered = false
  service.next('/config', { hold: true })
  const held = ask('/config').then(() => {
    isAnswered = true
  })
  // The first request must have taken the single hold before the next one is sent, or that one
  // could be held instead.
  await expect.poll(() => service.requests().length).toBe(1)
  const removeRule = service.faults(({ path }) => (path.endsWith('/config') ? { status: 429 } : undefined))
  expect((await ask('/config')).status).toBe(429)
  removeRule()
  expect((await ask('/config')).status).toBe(200)
  expect(isAnswered).toBe(false)
  service.release()
  await held
})

test('pages of this computer may ask, and read refusals too; a website gets nothing', async () => {
  const preflight = await fetch(`${service.runtimeUrl}/v2/activity/threads`, {
    method: 'OPTIONS',
    headers: { origin: 'file://', 'access-control-request-method': 'GET' },
  })
  expect(preflight.status).toBe(204)
  expect(preflight.headers.get('access-control-allow-headers')).toContain('last-event-id')

  service.next('/config', { status: 500 })
  // No token is sent, so `/bots` answers 401 by itself, while the queued fault turns `/config`
  // into a 500.
  const askFrom = (origin: string, path: string) => fetch(service.apiUrl + path, { headers: { origin } })
  const origin = 'http://127.0.0.1:5173'
  const answers = await Promise.all(['/config', '/bots'].map((path) => askFrom(origin, path)))
  expect(answers.map(({ status }) => status)).toEqual([500, 401])
  // The first host merely begins like the local address; browsers send `null` for pages without an
  // origin of their own, such as sandboxed frames.
  for (const website of ['https://127.0.0.1.example.com', 'null']) {
    const refused = await askFrom(website, '/config')
    expect([refused.status, refused.headers.get('access-control-allow-origin')]).toEqual([403, null])
  }
  for (const answer of answers) {
    expect(answer.headers.get('access-control-allow-origin')).toBe(origin)
    expect(await answer.json()).toEqual({ detail: expect.any(String) })
  }
})

test('closing ends open streams, feeds and held requests; a busy port is named', async () => {
  const feed = new WebSocket(
    `${service.supabaseUrl.replace('http', 'ws')}/realtime/v1/websocket?apikey=${service.supabaseAnonKey}&vsn=2.0.0`,
  )
  await new Promise((opened) => feed.addEventListener('open', opened))
  const closed = new Promise((done) => feed.addEventListener('close', done))
  service.next('/config', { hold: true })
  // The expectation is attached before closing, so the rejection finds a handler waiting.
  const held = expect(ask('/config')).rejects.toThrow()
  // Two entries: the feed's socket and the held request.
  await expect.poll(() => service.requests().length).toBe(2)
  await service.close()
  await Promise.all([closed, held])

  const port = Number(new URL(service.supabaseUrl).port)
  const other = createServer().listen(port, '127.0.0.1')
  await expect(startLocalService({ port, runtimePort: 0, webAppPort: 0 })).rejects.toThrow(
    `Port ${port} is in use by another program.`,
  )
  other.close()
})
