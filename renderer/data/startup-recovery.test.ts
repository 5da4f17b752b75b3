import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { recoverableStartupError, startupRecovery } from './startup-recovery.ts'

const outage = new TypeError('Failed to fetch')

it.each([
  [outage, true],
  [new Error('The network connection was suddenly lost.'), true],
  [new Error('Something else broke'), false],
  [new DOMException('signal timed out', 'TimeoutError'), true],
  [Object.assign(new Error('Backend is not ready'), { status: 503 }), true],
  [Object.assign(new Error('network error'), { status: 401 }), false],
  ['failed to fetch', false],
  [undefined, false],
])('tells an outage from a lasting failure: %s', (error, isRecoverable) => {
  expect(recoverableStartupError(error)).toBe(isRecoverable)
})

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/** A start-up that fails with `errors`, one after the other, and then succeeds. */
function recover(...errors: unknown[]) {
  const work = vi.fn(async () => {
    if (errors.length > 0) throw errors.shift()
  })
  const changed = vi.fn()
  const active = vi.fn(() => true)
  return { work, changed, active, ...startupRecovery(work, changed, active) }
}

it('tries again every 30 seconds while it makes sense, until it succeeds', async () => {
  const { work, changed, active, retry } = recover(outage, outage)
  await retry()
  expect(changed.mock.calls).toEqual([
    [undefined, true],
    [outage, false],
  ])
  active.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(work).toHaveBeenCalledTimes(1)
  active.mockReturnValue(true)
  // A clock that is set back, as after a long sleep, delays nothing.
  vi.setSystemTime(0)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(work).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(changed.mock.lastCall).toEqual([undefined, false])
  await vi.advanceTimersByTimeAsync(60_000)
  await retry()
  expect(work).toHaveBeenCalledTimes(3)
})

it('tries again by itself no sooner than 5 seconds, but at once for the user', async () => {
  const { work, retry } = recover(outage, outage, outage, outage)
  await retry()
  await vi.advanceTimersByTimeAsync(3_000)
  await retry(true)
  expect(work).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(27_000)
  expect(work).toHaveBeenCalledTimes(2)
  await Promise.all([retry(), retry()])
  expect(work).toHaveBeenCalledTimes(3)
  await vi.advanceTimersByTimeAsync(5_000)
  await retry(true)
  expect(work).toHaveBeenCalledTimes(4)
})

it('leaves a lasting failure to the user, and stops for good', async () => {
  const { work, changed, retry, dispose } = recover(new Error('No backend'), outage)
  await retry()
  await vi.advanceTimersByTimeAsync(60_000)
  await retry(true)
  expect(work).toHaveBeenCalledTimes(1)
  const attempt = retry()
  dispose()
  await attempt
  await vi.advanceTimersByTimeAsync(60_000)
  await retry()
  expect(work).toHaveBeenCalledTimes(2)
  expect(changed).toHaveBeenCalledTimes(3)
})
