/*
 * Drives `BrowserAuth` together with its real callback server on the loopback address; only the
 * browser and the focusing of the window are mocks. `startAttempt` begins a sign-in and reads the
 * callback address out of what the mock browser was told to open. `post` then plays the web app's
 * page and sends requests there. Each test gets a new `BrowserAuth`, and whatever attempt is left
 * is canceled afterwards, which closes its server.
 */
import { once } from 'node:events'
import { type IncomingMessage, type RequestOptions, request } from 'node:http'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BrowserAuth } from './browser-auth.ts'

const canceled = 'Sign-in expired or was canceled. Please try again.'
const webOrigin = 'https://app.tandelo.test'
const form = 'application/x-www-form-urlencoded'
const body = 'access_token=access&refresh_token=refresh'

const launch = vi.fn<(address: string) => Promise<void>>()
const focus = vi.fn()
let auth: BrowserAuth

beforeEach(() => {
  launch.mockReset().mockResolvedValue()
  focus.mockReset()
  auth = new BrowserAuth(webOrigin, launch, focus)
})

afterEach(() => {
  auth.cancel()
  vi.useRealTimers()
})

/** Starts an attempt; `callback` is where its sign-in page would post to. */
async function startAttempt(email = 'ada@example.com') {
  // Counted before the start, so that a second attempt in the same test waits for its own launch,
  // `calls[1]`, and doesn't take the first one's address.
  const count = launch.mock.calls.length
  const tokens = auth.start({ email })
  // An attempt may be rejected before the test looks at it, which Node would report as an
  // unhandled rejection. The returned promise still rejects for whoever awaits it.
  tokens.catch(() => {})
  const [address = ''] = await vi.waitUntil(() => launch.mock.calls[count])
  const fragment = new URLSearchParams(new URL(address).hash.slice(1))
  return { tokens, address, fragment, callback: new URL(fragment.get('callback') ?? '') }
}

/**
 * Describes a request that the server accepts; a case overrides single headers or options, since
 * its own are spread last. Without an agent each request has a connection of its own.
 */
function send(url: URL, { headers, ...options }: RequestOptions = {}) {
  return request(url, {
    method: 'POST',
    agent: false,
    ...options,
    headers: { origin: webOrigin, 'content-type': form, ...headers },
  })
}

async function post(url: URL, options?: RequestOptions, content = body) {
  const sent = send(url, options).end(content)
  // `once` also rejects when the request emits an error; that is how a refused connection reaches
  // the test.
  const [response] = (await once(sent, 'response')) as [IncomingMessage]
  response.setEncoding('utf8')
  const text = (await response.toArray()).join('')
  return { status: response.statusCode, headers: response.headers, text }
}

test('brings the session from the browser once, and the app to the front each time', async () => {
  const { tokens, address, fragment, callback } = await startAttempt('Ada@Example.com')
  expect(address).toMatch(/^https:\/\/app\.tandelo\.test\/#callback=http%3A%2F%2F127\.0\.0\.1%3A\d+/)
  expect([...fragment.keys()]).toEqual(['callback', 'email'])
  expect(fragment.get('email')).toBe('ada@example.com')
  const open = new URL(`/open${callback.search}`, callback)
  // The state is right, but `/open` works only after the tokens have arrived.
  expect((await post(open, { method: 'GET' }, '')).status).toBe(403)

  const success = { status: 303, headers: { location: `${webOrigin}/open-app#opened=1` } }
  expect(await post(callback)).toMatchObject(success)
  expect(await tokens).toEqual({ access_token: 'access', refresh_token: 'refresh' })
  // The tokens were taken, so the same post is now refused, while `/open` below succeeds.
  expect((await post(callback)).status).toBe(403)
  expect(await post(open, { method: 'GET' }, '')).toMatchObject(success)
  // Once for the post that delivered and once for the later `/open`; the two refused requests
  // don't count.
  expect(focus).toHaveBeenCalledTimes(2)
})

test('refuses every other request and keeps waiting for the right one', async () => {
  const { tokens, callback } = await startAttempt()
  const at = (path: string) => new URL(path, callback)
  // 64 letters of the right length: in upper case they fail the pattern, in lower case they pass
  // it and fail the comparison with the real state.
  const upperCase = `/callback?state=${'A'.repeat(64)}`
  const long = (length: number) => `access_token=${'a'.repeat(length)}&refresh_token=r`
  // Name, expected status, address, options and body. Apart from what its name says, a case sends
  // what the server would accept, so the status shows which check stopped it. The path `//` can't
  // be parsed as an address, and the padding with `&` adds no fields, only length: 32,769
  // characters, one above the limit.
  const cases: [string, number, URL, RequestOptions?, string?][] = [
    ['another name of this computer', 400, callback, { headers: { host: `localhost:${callback.port}` } }],
    ['an address that is none', 400, callback, { path: '//' }],
    ['no state', 403, at('/callback')],
    ['an upper-case state', 403, at(upperCase)],
    ['a wrong state', 403, at(upperCase.toLowerCase())],
    ['another path', 403, at(`/${callback.search}`)],
    ['another method', 403, callback, { method: 'PUT' }],
    ['another site', 403, callback, { headers: { origin: 'https://elsewhere.test' } }],
    ['a charset', 403, callback, { headers: { 'content-type': `${form}; charset=utf-8` } }],
    ['a missing token', 400, callback, {}, 'access_token=access'],
    ['a token that is too long', 400, callback, {}, long(16_385)],
    ['a body that is too long', 413, callback, {}, body.padEnd(32_769, '&')],
  ]
  for (const [name, status, url, options, content] of cases) {
    const answer = await post(url, options, content)
    expect(answer, name).toMatchObject({
      status,
      text: 'Sign-in link invalid or expired. Return to Tandelo and try again.',
      headers: { 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' },
    })
  }
  // The same attempt still succeeds, so none of the refusals used it up. This access token has
  // exactly the longest permitted length, one less than the refused one above.
  expect((await post(callback, {}, long(16_384))).status).toBe(303)
  expect((await tokens).access_token).toHaveLength(16_384)
})

test('takes the tokens of one of two posts that arrive together', async () => {
  const { callback } = await startAttempt()
  // The bodies are held back. The server answers `100 Continue` and begins to handle the request,
  // so once both have heard it, both are past the first check for delivered tokens and wait for
  // their bodies.
  const posts = [0, 1].map(() => send(callback, { headers: { expect: '100-continue' } }))
  await Promise.all(
    posts.map((sent) => {
      sent.flushHeaders()
      return once(sent, 'continue')
    }),
  )
  const answers = posts.map(async (sent) => (await once(sent.end(body), 'response'))[0].statusCode)
  // Either post may win, hence the sorting: one is accepted, and the other finds the tokens
  // delivered after its body was read.
  expect((await Promise.all(answers)).sort()).toEqual([303, 409])
})

test('ends an attempt when it is canceled, replaced or ten minutes old', async () => {
  // With no attempt running this does nothing, and it doesn't spoil the next one.
  auth.cancel()
  const first = await startAttempt()
  // Starting again cancels the first attempt, whose server closes; its port then refuses
  // connections.
  const second = await startAttempt()
  await expect(first.tokens).rejects.toThrow(canceled)
  await expect(post(first.callback)).rejects.toThrow('ECONNREFUSED')

  auth.cancel()
  await expect(second.tokens).rejects.toThrow(canceled)

  // Only these timers are faked, so the sockets work as usual. `start` sets its timer before it
  // first awaits, so the time can be advanced right after the call.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const third = auth.start({ email: 'ada@example.com' })
  vi.advanceTimersByTime(10 * 60_000)
  await expect(third).rejects.toThrow(canceled)
})

test('an attempt whose browser fails ends alone', async () => {
  const failure = 'Could not open browser sign-in. Please try again.'
  launch.mockRejectedValueOnce(new Error('No browser'))
  await expect(auth.start({ email: 'ada@example.com' })).rejects.toThrow(failure)

  // Keeps the first browser launch pending until after its attempt was replaced. Its late failure
  // must end only that attempt; the post to the current one shows that its server still listens.
  const slow = Promise.withResolvers<void>()
  launch.mockReturnValueOnce(slow.promise)
  const replaced = await startAttempt()
  const current = await startAttempt()
  await expect(replaced.tokens).rejects.toThrow(canceled)
  slow.reject(new Error('No browser'))
  expect((await post(current.callback)).status).toBe(303)
})

// None of these is trimmed or repaired. The last address has 250 + 5 = 255 characters, one more
// than allowed.
test.each([
  undefined,
  {},
  { email: 7 },
  { email: ' ada@example.com' },
  { email: 'ada' },
  { email: 'a@b@c' },
  { email: `${'a'.repeat(250)}@b.co` },
])('refuses to sign in %j', async (request) => {
  await expect(auth.start(request as { email: string })).rejects.toThrow('Invalid email sign-in request')
  expect(launch).not.toHaveBeenCalled()
})

test('hands sessions only to a web app that nobody can listen in on', () => {
  for (const address of ['http://app.tandelo.test', 'http://localhost:3000', 'file:///app']) {
    expect(() => new BrowserAuth(address, launch, focus)).toThrow('Authentication requires HTTPS')
  }
  expect(new BrowserAuth('http://127.0.0.1:3000', launch, focus)).toBeDefined()
})
