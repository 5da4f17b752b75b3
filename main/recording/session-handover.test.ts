/*
 * Checks whose token a session is and what a change of session does to recording. `findOwner` is
 * tried alone with scripted answers, then the hand-over runs on a pretended recording whose
 * service reads the user from the token itself. The later tests hold an answer back or leave a
 * request hanging, to fix the order in which overlapping calls end.
 */
import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createAgendaRefresh } from './agenda-refresh.ts'
import { pretendRecording } from './pretended-recording.test-support.ts'
import { createSessionHandover, findOwner } from './session-handover.ts'

const config = { supabase_url: 'http://backend', supabase_anon_key: 'public key' }
/**
 * Only the middle part is real, since the code reads nothing else of a token; the signature is
 * left for the service to judge.
 */
const tokenOf = (sub: string) =>
  `header.${Buffer.from(JSON.stringify({ sub })).toString('base64url')}.signature`
/**
 * Gives a function rather than a response, because the body of a response can be read only once.
 */
const json =
  (value: unknown, status = 200) =>
  () =>
    Promise.resolve(Response.json(value, { status }))
const outage = () => Promise.reject(new TypeError('fetch failed'))
const refused = 'Recording sign-in unavailable'

// Silence, a 5xx or a body that isn't JSON falls back to the token's own subject. A 401, or a user
// whose id is no string, is an answer and therefore refuses, even though the token does name
// somebody.
test.each([
  ['knows the user', json(config), json({ id: 'mira' }), 'mira'],
  ['can’t be reached', outage, outage, 'subject'],
  ['breaks down', json(config), json({}, 503), 'subject'],
  ['is hidden behind a network’s own page', () => Promise.resolve(new Response('<html>')), outage, 'subject'],
  ['refuses the token', json(config), json({}, 401), refused],
  ['names nobody', json(config), json({ id: 7 }), refused],
])('whose token it is, when the service %s', async (_, configuration, user, expected) => {
  const fetch = vi.fn((address: string) => (address.endsWith('/config') ? configuration() : user()))
  const options = { apiUrl: 'http://service/v1', fetch: fetch as unknown as typeof globalThis.fetch }
  const owner = findOwner(tokenOf('subject'), options).catch(({ message }) => message)
  expect(await owner).toBe(expected)
})

test('without a service, a token that names nobody is refused', async () => {
  const options = { apiUrl: 'http://service/v1', fetch: outage as typeof globalThis.fetch }
  // The first two have no claims that parse as JSON, and the last has an empty subject, which
  // counts as none.
  for (const token of ['no token', 'a.b.c', tokenOf('')])
    await expect(findOwner(token, options)).rejects.toThrow(refused)
})

/** A hand-over whose service knows each token's subject, as soon as the test lets it answer. */
async function prepare() {
  const recording = await pretendRecording()
  const ready = vi.fn()
  const switchOwner = vi.fn(async (_owner: string | undefined) => {})
  const answers: Record<string, Promise<unknown>> = {}
  const fetch = async (address: string, { headers }: RequestInit = {}) => {
    if (address.endsWith('/config')) return Response.json(config)
    const [, token = ''] = new Headers(headers).get('Authorization')?.split(' ') ?? []
    // A token without an entry awaits `undefined` and is answered at once; one with a promise
    // waits until the test resolves it.
    await answers[token]
    return Response.json({ id: JSON.parse(atob(token.split('.')[1] ?? '')).sub })
  }
  const setSession = createSessionHandover(recording.parts, {
    fetch: fetch as typeof globalThis.fetch,
    switchOwner,
    ready,
  })
  return { ...recording, setSession, ready, switchOwner, answers }
}

test('of two sessions in quick succession only the second counts, even if the first is known last', async () => {
  const { setSession, controller, ready, answers } = await prepare()
  const slow = Promise.withResolvers<void>()
  // Ben's answer is held back until Carla's session is complete. His call then finds the version
  // at 2 instead of its own 1 and returns before it touches the controller, so `ready` runs once.
  answers[tokenOf('ben')] = slow.promise
  const first = setSession(tokenOf('ben'))
  await setSession(tokenOf('carla'))
  slow.resolve()
  await first
  expect(controller.session).toEqual({ owner: 'carla', token: tokenOf('carla') })
  expect(ready).toHaveBeenCalledTimes(1)
})

test('another user finds nothing of the one before, and a renewed token changes nothing', async () => {
  const { setSession, state, engine, access, switchOwner } = await prepare()
  const agenda = { connected: true, items: [] }
  const forget = vi.spyOn(engine, 'forgetUser')
  Object.assign(state, { agenda, calendarStatus: '', autoEnabled: true })
  // The pretended recording belongs to mira already, so this merely renews her token and the
  // account's state must survive.
  await setSession(tokenOf('mira'))
  expect(state).toMatchObject({ agenda, autoEnabled: true })
  expect(forget).not.toHaveBeenCalled()
  await setSession(tokenOf('ben'))
  expect(state).toMatchObject({
    agenda: { connected: false },
    calendarStatus: 'Loading calendar…',
    autoEnabled: false,
  })
  expect(forget).toHaveBeenCalled()
  expect(access.closePermissionGuide).toHaveBeenCalled()
  expect(switchOwner.mock.calls).toEqual([['mira'], ['ben']])
  // The length is checked before the service is asked, so the session in place isn't replaced.
  await expect(setSession('x'.repeat(16_385))).rejects.toThrow('Invalid recording session')
})

test('a token that is renewed while the calendar is being read ends no countdown', async () => {
  const { setSession, controller, parts, state } = await prepare()
  await setSession(tokenOf('mira'))
  Object.assign(state, { calendarStatus: '', autoEnabled: true, following: { phase: 'call' } })
  await controller.start('Standup', 'call', true)
  // A request that never answers and ends only by being aborted. A signal that is aborted already
  // has to be caught first, because its event won't come again and the wait would have no end.
  const silence = async (_address: unknown, { signal }: RequestInit = {}) => {
    signal?.throwIfAborted()
    if (signal) await once(signal, 'abort')
    throw new Error('Aborted')
  }
  // Started but not awaited, so the reading still hangs when the token is renewed.
  const reading = createAgendaRefresh(parts, { agenda: vi.fn(), ready: vi.fn() }, silence as typeof fetch)()
  await setSession(tokenOf('mira'))
  await reading
  // The recording is still provisional, so its countdown goes on. Had the aborted reading been
  // taken for a failure, the status or the automatic start would have changed.
  expect(controller).toMatchObject({ phase: 'recording', provisional: true })
  expect(state).toMatchObject({ calendarStatus: '', autoEnabled: true })
})
