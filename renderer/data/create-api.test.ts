import { afterEach, expect, test, vi } from 'vitest'
import { createApi } from './create-api.ts'
import { lateError } from './time-limits.ts'

function apiFor(user: string | null) {
  const requestApi = vi.fn(async () => 'answered')
  const setOwner = vi.fn(async () => {})
  const send = vi.fn(async () => 'sent')
  const nativeRunList = vi.fn(async () => [])
  const chatTransport = () => null
  const api = createApi({
    requestApi: requestApi as never,
    chatTransport,
    outbox: { setOwner, send },
    nativeRunList,
  })(user)
  return { api, requestApi, setOwner, send, nativeRunList, chatTransport }
}

afterEach(() => vi.useRealTimers())

test('delivers messages through the outbox and reads runs from the runtime', async () => {
  const { api, requestApi, setOwner, send, nativeRunList, chatTransport } = apiFor('ada')
  const message = { request_id: 'm1', content: 'Hello' }
  expect(await api('/bots/b%20/messages', 'POST', message)).toBe('sent')
  expect(setOwner).toHaveBeenCalledWith('ada')
  expect(send).toHaveBeenCalledWith('ada', '/bots/b%20/messages', message)
  const { signal } = new AbortController()
  await api('/bots/b%20/runs', 'GET', undefined, { signal })
  expect(nativeRunList).toHaveBeenCalledWith('ada', 'b ', chatTransport, signal)
  expect(requestApi).not.toHaveBeenCalled()

  for (const [path, method] of [
    ['/bots/b/messages', 'GET'],
    ['/bots/b/runs?all=true', 'GET'],
    ['/insights/read', 'POST'],
  ] as const) {
    expect(await api(path, method)).toBe('answered')
    expect(requestApi).toHaveBeenLastCalledWith(path, method, undefined, undefined, 'ada')
  }
})

test('refuses messages and run lists while signed out', async () => {
  const { api, send } = apiFor(null)
  await expect(api('/insights', 'POST', { id: 'q1' })).rejects.toThrow('Account changed')
  await expect(api('/bots/b/runs')).rejects.toThrow('Account changed')
  expect(send).not.toHaveBeenCalled()
})

test.each([
  ['/settings', { timeoutMs: 5_000 }, 5_000],
  ['/files/download?path=a', undefined, 60_000],
])('gives up on %s in time, and ends the request', async (path, options, limit) => {
  vi.useFakeTimers()
  const { api, requestApi } = apiFor('ada')
  let signal: AbortSignal | undefined
  requestApi.mockImplementation(((...given: unknown[]) => {
    signal = given[3] as AbortSignal
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('Aborted'))))
  }) as never)
  const outcome = vi.fn()
  const request = api(path, 'GET', undefined, options).catch(outcome)
  await vi.advanceTimersByTimeAsync(limit - 1)
  expect(outcome).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await request
  expect(outcome).toHaveBeenCalledWith(lateError())
  expect(signal?.aborted).toBe(true)
})
