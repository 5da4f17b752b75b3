/*
 * Runs publicRunStream against a fake fetch that answers the look-up and the stream from memory.
 * `follow` turns the events into server-sent event text, reads the generator to its end and
 * returns what it gave together with the requests it made. An error inside the generator rejects
 * `follow` itself, which is what the failure cases at the end wait for.
 */
import { describe, expect, it, vi } from 'vitest'
import type { AcceptedChat } from '../records/run.ts'
import { type PublicRunEvent, publicRunStream } from './public-run-stream.ts'
import { toolDescription } from './tool-activity.ts'

const about = { bot_id: 'bot', run_id: 'run' }
/**
 * The native id differs from the public id "run", so a stream found through this record has no
 * "/v2" in its address.
 */
const record = { bot_id: 'bot', agent_thread_id: 'thread', agent_run_id: 'native', status: 'running' }
/**
 * A call without a description loses that field in JSON.stringify, so the reader meets a start
 * that says nothing.
 */
const call = (call_id: string, phase: string, description?: string) => ({
  type: 'tool_call',
  ...about,
  call_id,
  phase,
  description,
})

type Told = { event?: string; data: unknown }

/** Reads a run that the runtime knows as `record` and that tells `events`. */
async function follow({
  lookUp = () => Response.json(record),
  events = [],
  accepted,
}: {
  lookUp?: () => Response
  events?: Told[]
  accepted?: AcceptedChat
}) {
  const text = events.map(
    ({ event = 'custom', data }) => `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`,
  )
  // Only the stream's address contains "/stream"; any other request counts as the look-up. The
  // body holds all events at once and then ends, which ends the loop below.
  const fetch = vi.fn(async (url: string, _init?: RequestInit) =>
    url.includes('/stream') ? new Response(text.join('')) : lookUp(),
  )
  const given: PublicRunEvent[] = []
  const transport = () => ({ base: 'https://runtime', fetch })
  const input = { owner: 'ada', bot: 'bot', run: 'run' }
  const stream = publicRunStream(input, new AbortController().signal, transport, () => accepted)
  for await (const event of stream) given.push(event)
  return { given, urls: fetch.mock.calls.map(([url]) => url.replace(/\?.*/, '')), fetch }
}

// Nine steps give six lists, the first of them empty. The repeated start of "a" is already seen,
// the two "x" calls belong elsewhere, and the start of "silent" has no description, so none of
// these gives a list. When "b" finishes, "a" is the newest open call again. The finish of "silent"
// does give a list, but it matches no call and leaves the description as it was. After "a"
// finishes nothing is open, hence null.
it('names the newest step that still goes on, however often the run is replayed', async () => {
  const steps = [
    call('a', 'start', 'Reading the notes'),
    call('b', 'start', 'Checking your calendar'),
    call('a', 'start', 'Reading the notes'),
    { ...call('x', 'start', 'Of another run'), run_id: 'other' },
    { ...call('x', 'start', 'Of another bot'), bot_id: 'other' },
    call('silent', 'start'),
    call('b', 'finish'),
    call('silent', 'finish'),
    call('a', 'finish'),
  ]
  const { given, fetch } = await follow({ events: steps.map((data) => ({ data })) })
  expect(given.map(({ event, data }) => event === 'values' && toolDescription(data.messages))).toEqual([
    null,
    'Reading the notes',
    'Checking your calendar',
    'Reading the notes',
    'Reading the notes',
    null,
  ])
  // The stream is requested after the look-up, so it is the last call. This header asks for the
  // run's events from the beginning.
  expect(fetch.mock.lastCall?.[1]?.headers).toMatchObject({ 'Last-Event-ID': '0-0' })
})

it('passes on what else the run tells', async () => {
  const typing = { type: 'typing', ...about, started_at: '2026-01-01T00:00:00Z' }
  const { given } = await follow({
    events: [{ data: typing }, { event: 'metadata', data: typing }, { data: { ...typing, bot_id: 'other' } }],
  })
  // The first event is the empty list that opens each followed run. The "metadata" event is
  // dropped by joinRun, and the other bot's event by publicRunStream.
  expect(given.slice(1)).toEqual([{ event: 'custom', data: typing }])
})

describe('finds the stream of', () => {
  const accepted = { run_id: 'run', thread_id: 'thread', native_run_id: 'run', bot_id: 'bot' }
  // An accepted run with both ids skips the look-up, and since its native id equals the public
  // one, its stream lies under "/v2". An empty native id counts as missing, so the record is
  // looked up after all. A cancelled run without a thread ends quietly, with no stream requested.
  it.each([
    [
      'a run with an id of the runtime’s own',
      {},
      ['https://runtime/runs/run', 'https://runtime/threads/thread/runs/native/stream'],
    ],
    ['a run that was just started', { accepted }, ['https://runtime/v2/threads/thread/runs/run/stream']],
    [
      'a run that was listed before it had its ids',
      { accepted: { ...accepted, native_run_id: '' } },
      ['https://runtime/runs/run', 'https://runtime/threads/thread/runs/native/stream'],
    ],
    [
      'a run that ended before it began',
      { lookUp: () => Response.json({ bot_id: 'bot', status: 'cancelled' }) },
      ['https://runtime/runs/run'],
    ],
  ])('%s', async (_, options, urls) => {
    expect((await follow(options)).urls).toEqual(urls)
  })
})

// A queued run without ids throws where the cancelled one above just ends, because it may still
// get a stream. The last case fails only after the empty list was given.
it.each([
  ['Run lookup failed', { lookUp: () => new Response('', { status: 503 }) }],
  ['Run belongs to another bot', { lookUp: () => Response.json({ ...record, bot_id: 'other' }) }],
  ['Run stream is not ready', { lookUp: () => Response.json({ bot_id: 'bot', status: 'queued' }) }],
  ['Run stream failed', { events: [{ event: 'error', data: {} }] }],
])('fails with “%s”', async (message, options) => {
  await expect(follow(options)).rejects.toThrow(message)
})
