/*
 * Runs the address keeper against a made-up service and a faked clock, and checks when it asks
 * again and what it reports. `follow` starts it, waits for the first answer and returns the counts
 * and reports that the tests compare. The number in each signature tells which request an address
 * came from, so a test can see whether an old address was kept or replaced.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { ApiRequestError } from '#renderer/data/client.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { lateError } from '#renderer/data/time-limits.ts'
import { createRecordingAddresses, type PlaybackMedia, recordingAsset } from './recording-addresses.ts'

const [second, minute, day] = [1000, 60_000, 86_400_000]
const start = Date.parse('2027-03-01T10:00:00Z')
const inFuture = (time: number) => new Date(Date.now() + time).toISOString()

// The faked clock covers Date as well, so `Date.now()` moves on together with the timers; renewals
// depend on both.
beforeEach(() => void vi.useFakeTimers({ now: start }))
afterEach(() => void vi.useRealTimers())

/** Addresses that are signed anew for each request, and last as the test says. */
async function follow(answer: (request: number) => Partial<PlaybackMedia> | Promise<Partial<PlaybackMedia>>) {
  let requests = 0
  // One entry for each call of `onChange`, in order, so its length also shows that nothing further
  // was reported.
  const heard: [video: string | null | undefined, error: string][] = []
  async function api() {
    // Counted before the answer is awaited, so a request that never ends counts too.
    const request = ++requests
    return { video: `https://media.example/film?X-Amz-Signature=${request}`, ...(await answer(request)) }
  }
  const addresses = createRecordingAddresses({
    id: 'm1',
    api: api as unknown as Api,
    onChange: (media, error) => void heard.push([media?.video, error]),
  })
  const end = addresses.begin()
  // No time passes, but the first answer gets through its promises.
  await vi.advanceTimersByTimeAsync(0)
  return { heard, end, requests: () => requests, load: addresses.load }
}

// Renewal comes 30 seconds before the end: 9.5 minutes for 10, which is also the life assumed when
// none can be read. 20 seconds are less than that margin, so the shortest pause of one second
// applies.
test.each([
  ['ten minutes', 10 * minute, 30 * day, 9.5 * minute],
  ['nobody knows how long', undefined, 30 * day, 9.5 * minute],
  ['a time that can’t be read', Number.NaN, 30 * day, 9.5 * minute],
  ['20 seconds', 20 * second, 30 * day, second],
])('addresses that last %s are renewed in time', async (_, life, retention, renewal) => {
  const { requests, end } = await follow(() => ({
    expires_at: inFuture(retention),
    url_expires_at: life === undefined ? undefined : life ? inFuture(life) : 'soon',
  }))
  await vi.advanceTimersByTimeAsync(renewal - 1)
  expect(requests()).toBe(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(requests()).toBe(2)
  end()
  // After `end` no timer may be left that asks again.
  await vi.advanceTimersByTimeAsync(day)
  expect(requests()).toBe(2)
})

test('addresses that last as long as the recording are never renewed, and end with it', async () => {
  const { heard, requests } = await follow(() => ({
    expires_at: inFuture(30 * day),
    url_expires_at: inFuture(30 * day),
  }))
  // The addresses don't end before the recording does, so the one timer is set for the recording's
  // end, and there it reports instead of renewing.
  await vi.advanceTimersByTimeAsync(30 * day - 1)
  expect(heard).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(heard[1]).toEqual([undefined, 'This recording has expired. The transcript is still available.'])
  expect(requests()).toBe(1)
})

test('a clock that is ahead doesn’t have the addresses renewed every second', async () => {
  const { requests } = await follow(() => ({
    expires_at: inFuture(30 * day),
    url_expires_at: inFuture(-20 * minute),
  }))
  // The first end lies in the past, so a renewal follows after one second. When the second does
  // too, the clock is doubted and 10 minutes are assumed, which puts the third request at about
  // 9.5 minutes.
  await vi.advanceTimersByTimeAsync(9 * minute)
  expect(requests()).toBe(2)
})

test('news of the recording keeps the source that plays, for as long as it lasts', async () => {
  const news = (event_type: string, entity_id: string) =>
    publishEvent({ event_type, entity_id } as ThreadEvent)
  const { heard, requests } = await follow((request) => ({
    video: `https://media.example/${request < 4 ? 'film' : 'longer-film'}?X-Amz-Signature=${request}`,
    expires_at: inFuture(30 * day),
    url_expires_at: inFuture(10 * minute),
  }))
  // Null only hastens a retry that is waiting, and another recording's news is not for this one:
  // neither asks again.
  publishEvent(null)
  news('recordings', 'another')
  await vi.advanceTimersByTimeAsync(0)
  expect(requests()).toBe(1)

  news('recordings', 'm1')
  await vi.advanceTimersByTimeAsync(0)
  news('recording-preferences', '')
  await vi.advanceTimersByTimeAsync(0)
  news('recordings', 'm1')
  await vi.advanceTimersByTimeAsync(0)
  // Requests 2 and 3 name the same film with new signatures, so the first address stays. Only the
  // fourth names another file and replaces it.
  const film = 'https://media.example/film?X-Amz-Signature=1'
  expect(heard.map(([video]) => video)).toEqual([
    film,
    film,
    film,
    'https://media.example/longer-film?X-Amz-Signature=4',
  ])
})

test('news that overtakes a renewal doesn’t bring the old addresses back', async () => {
  // The renewal, request 2, never gets an answer.
  const { heard, load } = await follow((request) => (request === 2 ? new Promise(() => {}) : {}))
  // Starting a renewal already gives up the old addresses. Otherwise the news after it, which is
  // no renewal, would find signature 1 still good and keep it.
  void load({ isRenewal: true })
  publishEvent({ event_type: 'recordings', entity_id: 'm1' } as ThreadEvent)
  await vi.advanceTimersByTimeAsync(0)
  expect(heard.at(-1)).toEqual(['https://media.example/film?X-Amz-Signature=3', ''])
})

test('what an outage kept away is asked for again, soon, ever more rarely, and when the service is back', async () => {
  let isOut = true
  const { heard, requests, end } = await follow(async () => {
    if (isOut) throw lateError()
    return {}
  })
  expect(heard).toEqual([[undefined, 'Could not load the recording. Please try again.']])
  await vi.advanceTimersByTimeAsync(5 * minute)
  // The bounds are loose, so the exact pauses may change; a retry every second would make about
  // 300.
  expect(requests()).toBeGreaterThan(5)
  expect(requests()).toBeLessThan(20)
  isOut = false
  // Null cuts the current pause short, so the answer comes without any time passing.
  publishEvent(null)
  await vi.advanceTimersByTimeAsync(0)
  expect(heard.at(-1)?.[1]).toBe('')
  end()
  const before = requests()
  await vi.advanceTimersByTimeAsync(minute)
  expect(requests()).toBe(before)
})

test('only the newest request counts, and a recording that is missing is no failure', async () => {
  const answers = [Promise.withResolvers<object>(), Promise.withResolvers<object>()]
  const { heard } = await follow((request) => answers[request - 1]?.promise ?? {})
  publishEvent({ event_type: 'recordings', entity_id: 'm1' } as ThreadEvent)
  const missing = new ApiRequestError('Not found', { requestKey: '', attempt: 1, method: 'GET', status: 404 })
  answers[1]?.reject(missing)
  await vi.advanceTimersByTimeAsync(0)
  // The first request is answered last. If it still counted, a second entry with its address would
  // follow.
  answers[0]?.resolve({})
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toEqual([[undefined, '']])
})

// `x-amz-` names go in any case, the older names only as they are spelled, so a small `signature`
// stays. A missing address comes back as it is.
test.each([
  ['https://a.example/v.mp4?X-AMZ-Date=1&x-amz-signature=2&part=3', 'https://a.example/v.mp4?part=3'],
  [
    'https://a.example/v?AWSAccessKeyId=1&Signature=2&Expires=3&signature=4',
    'https://a.example/v?signature=4',
  ],
  ['', ''],
  [undefined, undefined],
])('%s without its signature', (address, asset) => expect(recordingAsset(address)).toBe(asset))
