import { expect, test, vi } from 'vitest'
import { noteUnexpectedStop } from '../capture-status.ts'
import { hold } from '../pretended-recording.test-support.ts'
import { endPromptOf } from '../recording-state.ts'
import { playCalls, type Seen } from './play-calls.test-support.ts'

const minute = 60

test.each<[string, [seconds: number, seen: Seen | ((second: number) => Seen)][], string[]]>([
  [
    'a call that ends',
    [
      [60, 'A'],
      [30, ''],
    ],
    ['0 start A', '6 keep A', '78 send A'],
  ],
  [
    'a call of four seconds',
    [
      [4, 'A'],
      [30, ''],
    ],
    ['0 start A', '4 discard A'],
  ],
  [
    'a call that drops out for ten seconds',
    [
      [20, 'A'],
      [10, ''],
      [20, 'A'],
    ],
    ['0 start A', '6 keep A'],
  ],
  [
    'a call that comes back while its end is being asked about',
    [
      [20, 'A'],
      [14, ''],
      [60, 'A'],
    ],
    ['0 start A', '6 keep A'],
  ],
  [
    'another call while the end is being asked about',
    [
      [20, 'A'],
      [14, ''],
      [20, 'B'],
    ],
    ['0 start A', '6 keep A', '34 send A', '36 start B', '42 keep B'],
  ],
  [
    'another app’s call right after the first',
    [
      [20, 'A'],
      [20, 'M'],
    ],
    ['0 start A', '6 keep A', '22 send A', '24 start M', '30 keep M'],
  ],
  [
    'a call that comes back twice under another name, as from a breakout room',
    [
      [20, '1'],
      [4, ''],
      [20, '2'],
      [10, ''],
      [20, '1'],
    ],
    ['0 start 1', '6 keep 1'],
  ],
  [
    'a call under another name once the first has ended in the same app',
    [
      [20, '1'],
      [14, ''],
      [20, '2'],
    ],
    ['0 start 1', '6 keep 1', '34 send 1', '36 start 2', '42 keep 2'],
  ],
  [
    'another call in the countdown to the first',
    [
      [4, 'A'],
      [20, 'B'],
    ],
    ['0 start A', '4 discard A', '4 start B', '10 keep B'],
  ],
  [
    'a computer that can’t be read every third time',
    [
      [30 * minute, (second) => (second % 6 === 4 ? 'unreadable' : 'A')],
      [60, (second) => (second % 6 === 4 ? 'unreadable' : '')],
    ],
    ['0 start A', '10 keep A', '1818 send A'],
  ],
  [
    'a computer that doesn’t tell any more',
    [
      [2, 'A'],
      [60, '?'],
    ],
    ['0 start A', '8 keep A'],
  ],
  [
    'a call that drops out twice, with nothing known of it in between',
    [
      [20, 'A'],
      [2, ''],
      [5 * minute, '?'],
      [2, ''],
      [5 * minute, '?'],
    ],
    ['0 start A', '6 keep A'],
  ],
  [
    'a meeting whose tab is dragged into a window of its own',
    [
      [20, 'M'],
      [60, 'm'],
    ],
    ['0 start M', '6 keep M'],
  ],
  [
    'another call while nothing is known of the first',
    [
      [20, 'A'],
      [14, 'B?'],
      [20, 'B?'],
    ],
    ['0 start A', '6 keep A', '34 send A', '36 start B', '42 keep B'],
  ],
])('%s', async (_case, scenes, expected) => {
  const { play, log } = await playCalls()
  for (const scene of scenes) await play(...scene)
  expect(log).toEqual(expected)
})

test('whoever lets a recording go on whose call is back already doesn’t keep it running for ever', async () => {
  const { play, run, log } = await playCalls()
  await play(20, 'A')
  await play(14, '')
  await play(4, 'A')
  await run('continue-recording')
  await play(20, 'A')
  await play(30, '')
  expect(log).toEqual(['0 start A', '6 keep A', '76 send A'])
})

test('the next meeting of the calendar begins a recording of its own, however soon the same app is in it', async () => {
  const { play, plan, log } = await playCalls()
  plan(minute, 'desktop', ['Call 1', 'Call 2', 'Call 3'])
  await play(20, '1')
  await play(4, '')
  await play(20, '2')
  await play(14, '')
  await play(20, '3')
  expect(log).toEqual([
    ...['0 start 1', '6 keep 1', '24 send 1', '26 start 2', '32 keep 2'],
    ...['58 send 2', '60 start 3', '66 keep 3'],
  ])
})

test('a meeting is recorded after several of the calendar that weren’t, all in one app', async () => {
  const { play, plan, log, state } = await playCalls()
  plan(minute, 'bot', ['Call 1', 'Call 2'])
  await play(20, '1')
  await play(4, '')
  await play(20, '2')
  await play(4, '')
  // The first is long over.
  state.agenda.items.shift()
  plan(minute, undefined, ['Call 3'], state.agenda.items)
  await play(20, '3')
  expect(log).toEqual(['50 start 3', '56 keep 3'])
})

test('the next meeting of the calendar is recorded also when its user has ended the recording before it by hand', async () => {
  const { play, plan, run, log } = await playCalls()
  plan(minute, 'desktop', ['Call 1', 'Call 2'])
  await play(20, '1')
  await run('stop')
  await play(4, '1')
  await play(4, '')
  await play(20, '2')
  expect(log).toEqual(['0 start 1', '6 keep 1', '20 send 1', '30 start 2', '36 keep 2'])
})

test('setting the clock neither loses a recording nor ends it', async () => {
  const { play, log, clock } = await playCalls()
  await play(2, 'A')
  clock.set(-60 * minute * 1_000)
  await play(20, 'A')
  clock.set(5 * 60 * minute * 1_000)
  await play(20, 'A')
  expect(log).toEqual(['0 start A', '6 keep A'])
})

test('the next call is recorded while the one before is still being sent', async () => {
  const { play, log, upload, controller } = await playCalls({ isUploadSlow: true })
  const sent = Promise.withResolvers<void>()
  upload.mockReturnValueOnce(sent.promise)
  await play(20, 'A')
  await play(20, '')
  await play(20, 'B')
  expect(log).toEqual(['0 start A', '6 keep A', '40 start B', '46 keep B'])
  sent.resolve()
  await controller.whenSent()
  expect(log.at(-1)).toBe('60 send A')
})

test('a refused call stays refused until it ends; the next one counts anew', async () => {
  const { play, run, log } = await playCalls()
  await play(2, 'A')
  await run('dismiss')
  await play(minute, 'A')
  await play(2, '')
  await play(8, 'B')
  expect(log).toEqual(['0 start A', '2 discard A', '64 start B', '70 keep B'])
})

test('who records by hand says when it ends, whatever calls come and go', async () => {
  const { play, run, log, starting } = await playCalls()
  await starting.start()
  await play(20, 'A')
  await play(2 * minute, 'B')
  await run('stop')
  await play(minute, 'B')
  expect(log).toEqual(['0 start New meeting', '140 send New meeting'])
  await play(2, 'C')
  expect(log.at(-1)).toBe('200 start C')
})

test('a recording begun by hand while a countdown is still being given up is nobody else’s to end', async () => {
  const { play, log, folders, starting } = await playCalls()
  await play(2, 'A')
  vi.spyOn(folders, 'pending').mockImplementationOnce(async () => {
    await starting.start()
    return []
  })
  await play(20, '')
  await play(20, 'B')
  await play(30, '')
  expect(log).toEqual(['0 start A', '2 discard A', '2 start A'])
})

test('a call that its event keeps from being recorded isn’t, however much it overruns', async () => {
  const { play, plan, log } = await playCalls()
  plan(10, 'disabled')
  await play(30 * minute, 'A')
  expect(log).toEqual([])
  await play(14, '')
  await play(2, 'A')
  expect(log).toEqual(['1814 start A'])
})

test('an event alone has its call recorded, and takes that back in the countdown', async () => {
  const { play, plan, log, state } = await playCalls()
  state.autoEnabled = false
  await play(10, 'A')
  plan(10, 'desktop')
  await play(4, 'A')
  plan(10, 'bot')
  state.autoEnabled = true
  await play(20, 'A')
  expect(log).toEqual(['10 start Planned', '14 discard Planned'])
})

test('a call is recorded as soon as its event says so, unless its user has refused that', async () => {
  const { play, plan, run, log } = await playCalls()
  plan(10, 'bot')
  await play(10, 'A')
  plan(10, 'desktop')
  await play(4, 'A')
  expect(log).toEqual(['10 start Planned'])
  await run('dismiss')
  await play(minute, 'A')
  expect(log).toEqual(['10 start Planned', '14 discard Planned'])
})

test('without an answer or a screen to ask on, the recording stops all the same', async () => {
  const { play, log, allowed } = await playCalls({ canOverlayShow: false })
  await play(20, 'A')
  Object.assign(allowed, { microphone: false, systemAudio: false })
  await play(minute, '')
  expect(log.at(-1)).toBe('68 send A')
})

test('an open menu holds the countdown, but not for ever', async () => {
  const { play, log, configure } = await playCalls()
  await play(2, 'A')
  configure(true)
  await play(20, 'A')
  configure(false)
  await play(6, 'A')
  expect(log).toEqual(['0 start A', '26 keep A'])
  await play(30, '')
  await play(2, 'B')
  configure(true)
  await play(2 * minute, 'B')
  expect(log.slice(3)).toEqual(['58 start B', '94 keep B'])
})

test('whoever says yes before the recording has begun is heard', async () => {
  const { play, log, run, parts } = await playCalls()
  const { recordingAccess } = parts.access
  parts.access.recordingAccess = async () => {
    await run('record-now')
    return recordingAccess()
  }
  await play(2, 'A')
  expect(log).toEqual(['0 start A', '0 keep A'])
})

test.each<[string, Seen, string[]]>([
  ['ends', '', ['20 send A']],
  ['gives way to another', 'M', ['4 send A', '6 start M', '12 keep M', '50 send M']],
  ['is to be left to a bot', 'A', ['50 send A']],
])(
  'a recording that its user keeps just as its call %s is followed like any other',
  async (_case, next, after) => {
    const { play, plan, log, run, folders } = await playCalls()
    await play(2, 'A')
    const keeping = hold(folders, 'confirmCountdown')
    const kept = run('record-now')
    if (next === 'A') plan(10, 'bot')
    const played = play(30, next)
    keeping.resolve()
    await Promise.all([kept, played])
    await play(30, '')
    expect(log).toEqual(['0 start A', '2 keep A', ...after])
  },
)

test('a recording that is kept while it is paused in the countdown is followed like any other', async () => {
  const { play, run, log } = await playCalls()
  await play(2, 'A')
  await run('pause')
  await run('record-now')
  await play(20, '')
  await run('resume')
  await play(10, '')
  expect(log).toEqual(['0 start A', '2 keep A', '28 send A'])
})

test('a menu that was open before holds no countdown longer, nor keeps the next one from beginning', async () => {
  const { play, log, configure, parts, controller } = await playCalls()
  configure(true)
  await play(2 * minute, '')
  await play(4, 'A')
  configure(false)
  await play(8, 'A')
  expect(log).toEqual(['120 start A', '130 keep A'])
  await play(30, '')
  await play(2, 'B')
  configure(true)
  noteUnexpectedStop(parts, new Error('The capture helper ended'))
  await play(2, 'B')
  expect(controller.phase).toBe('recording')
})

test('a paused recording isn’t asked about, and is sent only when its user says so', async () => {
  const { play, run, log, state, kept } = await playCalls()
  await play(20, 'A')
  await run('pause')
  await play(minute, '')
  expect(endPromptOf(state)).toBeNull()
  await run('resume')
  expect(endPromptOf(state)).not.toBeNull()
  await run('pause')
  await play(minute, '')
  await play(10, 'B')
  expect(log).toEqual(['0 start A', '6 keep A', '142 start B', '148 keep B'])
  expect(await kept()).toHaveLength(2)
})

test('when the capture dies, the rest of the call is recorded anew, unless it was paused', async () => {
  const { play, run, log, parts } = await playCalls()
  await play(20, 'A')
  noteUnexpectedStop(parts, new Error('The capture helper ended'))
  await play(10, 'A')
  expect(log).toEqual(['0 start A', '6 keep A', '20 start A', '26 keep A'])
  await run('pause')
  noteUnexpectedStop(parts, new Error('The capture helper ended'))
  await play(minute, 'A')
  expect(log).toHaveLength(4)
})

test('missing permissions are asked for once a call; not being able to read them gives up nothing', async () => {
  const { play, log, parts, allowed, navigate } = await playCalls()
  const { recordingAccess } = parts.access
  parts.access.recordingAccess = () => Promise.reject(new Error('Permission request timed out. Try again.'))
  await play(20, 'A')
  parts.access.recordingAccess = recordingAccess
  await play(10, 'A')
  expect(log).toEqual(['20 start A', '26 keep A'])
  await play(30, '')
  Object.assign(allowed, { microphone: false, systemAudio: false })
  await play(20, 'B')
  await play(14, '')
  await play(20, 'C')
  expect(navigate.mock.calls).toEqual([
    [{ page: 'recording-permissions' }],
    [{ page: 'recording-permissions' }],
  ])
})
