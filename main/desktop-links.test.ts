/*
 * Feeds addresses to `DesktopLinks` and watches two fakes: one brings the app forward, the other
 * takes a recording request. The time is a plain number that the tests move. `link` makes a valid
 * address, so each case changes just the part it is about.
 */
import { expect, test, vi } from 'vitest'
import { DesktopLinks } from './desktop-links.ts'

const now = 1_700_000_000_000
/**
 * The capitals are deliberate: the owner must be accepted and handed on exactly as written.
 */
const owner = '0A1B2C3D-0000-4000-8000-00000000000a'
const id = (last: number) => `0a1b2c3d-0000-4000-8000-${String(last).padStart(12, '0')}`

/**
 * `change` is spread last, so it replaces a default or adds a parameter such as `event`.
 * Unchanged, a link is valid for one second.
 */
function link(change: Record<string, string | number> = {}, start = 'korvel-bots://record') {
  return `${start}?${new URLSearchParams({ owner, request: id(1), expires: `${now + 1_000}`, ...change } as never)}`
}

/**
 * `record` answers whether somebody took the request; by default somebody does.
 */
function follow(record = vi.fn(async (_owner: string, _event?: string) => true)) {
  const clock = { now }
  const focus = vi.fn()
  return { links: new DesktopLinks(focus, record, () => clock.now), focus, record, clock }
}

const event = 'korvel-bots://calendar-recording'

// The second value is how often a recording is asked for. Two rows sit on a limit: 120,000 ms
// ahead and an event of 2,048 characters.
test.each([
  ['korvel-bots://open', 0],
  [link(), 1],
  [link({ expires: now + 120_000 }), 1],
  [link({ event: 'x' }, event), 1],
  [link({ event: 'x'.repeat(2_048) }, event), 1],
])('%.90s brings the app forward', (address, records) => {
  const { links, focus, record } = follow()
  links.receive(address)
  expect([focus.mock.calls.length, record.mock.calls.length]).toEqual([1, records])
})

// Near misses of the rows above, among them an end at the present moment, 120,001 ms ahead, and an
// event of 2,049 characters. Neither fake may be called.
test.each([
  'korvel-bots://open/',
  'korvel-bots://record',
  'not a link',
  link({}, 'korvel-bots://record/'),
  link({}, 'korvel-bots://Record'),
  link({}, 'korvel-bots://a@record'),
  link({}, 'korvel-bots://record:1'),
  link({}, 'https://record'),
  `${link()}#x`,
  link({ expires: now }),
  link({ expires: now + 120_001 }),
  link({ expires: `${now + 1}.5` }),
  link({ expires: '' }),
  link({ owner: 'me' }),
  link({ event: '  ' }, event),
  link({ event: 'x'.repeat(2_049) }, event),
])('%.90s does nothing', (address) => {
  const { links, focus, record } = follow()
  links.receive(address)
  expect([focus, record].flatMap(({ mock }) => mock.calls)).toEqual([])
})

test('a request counts once, and no more than 128 are remembered', () => {
  const { links, focus, clock } = follow()
  // 130 different requests, of which the last two find no room. The repeated first one adds
  // nothing either, so the count stays at 128.
  for (let index = 0; index < 130; index += 1) links.receive(link({ request: id(index) }))
  links.receive(link({ request: id(0) }))
  expect(focus).toHaveBeenCalledTimes(128)
  // The remembered requests expire now, which makes room: even the first id counts again, in a
  // link with a later end.
  clock.now += 1_000
  links.receive(link({ request: id(0), expires: clock.now + 1 }))
  expect(focus).toHaveBeenCalledTimes(129)
})

test('the newest request waits until somebody can take it, or until it has expired', async () => {
  const record = vi.fn(async (_owner: string, _event?: string) => false)
  const { links, clock } = follow(record)
  links.receive(link({ request: id(1), event: 'first' }, event))
  links.receive(link({ request: id(2), event: 'second' }, event))
  await links.flush()
  // Until here nobody took either request. The second has replaced the first, so it is the one
  // offered last.
  record.mockResolvedValue(true)
  await expect.poll(() => record.mock.calls.at(-1)).toEqual([owner, 'second'])
  await links.flush()
  const calls = record.mock.calls.length
  // A request that was taken is not offered again, so this adds no call.
  await links.flush()
  expect(record).toHaveBeenCalledTimes(calls)

  record.mockResolvedValue(false)
  links.receive(link({ request: id(3) }))
  // Receiving a link offers it once by itself, without a flush.
  await expect.poll(() => record.mock.calls.length).toBe(calls + 1)
  // The third request reaches its end here, so the flush drops it instead of offering it again.
  clock.now += 1_000
  await links.flush()
  expect(record).toHaveBeenCalledTimes(calls + 1)
})
