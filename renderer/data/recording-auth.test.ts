import type { Session } from '@supabase/supabase-js'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RecordingAuthRequest } from '#bridge/contract.ts'
import { createRecordingAuthBridge } from './recording-auth.ts'

const sessionOf = (user: string, access_token = `token-${user}`) =>
  ({ access_token, user: { id: user } }) as Session

function setUp(signedIn: Session | null) {
  const state = { session: signedIn, isOut: false }
  const read = async () =>
    state.isOut
      ? { data: { session: null }, error: new Error('Out') }
      : { data: { session: state.session }, error: null }
  let ask: (request: RecordingAuthRequest) => void = () => {}
  const setRecordingSession = vi.fn(async (_token: string | null) => {})
  const answerRecordingAuth = vi.fn(async () => {})
  const auth = {
    getSession: read,
    async refreshSession() {
      if (state.session) state.session = { ...state.session, access_token: 'refreshed' }
      return read()
    },
  }
  const sync = createRecordingAuthBridge(auth as never, {
    setRecordingSession,
    answerRecordingAuth,
    onRecordingAuthRequest(callback) {
      ask = callback
      return () => {}
    },
  })
  const tokens = () => setRecordingSession.mock.calls.map(([token]) => token)
  return {
    state,
    sync,
    tokens,
    setRecordingSession,
    answerRecordingAuth,
    ask: (request: RecordingAuthRequest) => ask(request),
  }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('hands over the newest session until the main process has it', async () => {
  const { state, sync, tokens, setRecordingSession } = setUp(sessionOf('ada'))
  setRecordingSession.mockRejectedValueOnce(new Error('Out')).mockRejectedValueOnce(new Error('Out'))
  await sync(state.session)
  state.isOut = true
  await vi.advanceTimersByTimeAsync(5_000)
  expect(tokens()).toEqual(['token-ada', 'token-ada'])
  state.isOut = false
  state.session = sessionOf('ada', 'newer')
  await vi.advanceTimersByTimeAsync(5_000)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(tokens()).toEqual(['token-ada', 'token-ada', 'newer'])
})

test('forgets a failed hand-over once the user has signed out', async () => {
  const { sync, tokens, setRecordingSession } = setUp(null)
  let fail = () => {}
  setRecordingSession.mockReturnValueOnce(
    new Promise((_, reject) => (fail = () => reject(new Error('Late')))),
  )
  const first = sync(sessionOf('ada'))
  await sync(null)
  fail()
  await first
  await vi.advanceTimersByTimeAsync(60_000)
  expect(tokens()).toEqual(['token-ada', null])
})

test('never hands over the token of a user who left while the session was read', async () => {
  const { state, sync, tokens, setRecordingSession } = setUp(sessionOf('ada'))
  setRecordingSession.mockRejectedValueOnce(new Error('Out'))
  await sync(state.session)
  state.isOut = true
  vi.advanceTimersByTime(5_000)
  await sync(sessionOf('bob'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(tokens()).toEqual(['token-ada', 'token-bob'])
})

test.each([
  ['ada', false, 'ada', 'token-ada'],
  ['ada', true, 'ada', 'refreshed'],
  ['bob', false, null, null],
  ['bob', true, null, null],
])('answers a token request for %s (refresh: %s)', async (owner, refresh, answeredOwner, token) => {
  const { ask, answerRecordingAuth } = setUp(sessionOf('ada'))
  ask({ id: 'r1', owner, refresh })
  await vi.advanceTimersByTimeAsync(0)
  expect(answerRecordingAuth).toHaveBeenCalledWith('r1', answeredOwner, token)
})
