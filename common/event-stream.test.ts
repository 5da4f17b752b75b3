/*
 * Runs `readEventStream` on responses built in memory, handed over through its `fetch` parameter.
 * Most cases collect the events with `readAll`; the last two look at leaving early and at a
 * refused request.
 */
import { expect, it, vi } from 'vitest'
import { readEventStream, type StreamEvent } from './event-stream.ts'

const encoder = new TextEncoder()
const { signal } = new AbortController()

/**
 * Closes the stream behind the last piece, so the loop below ends by itself.
 */
async function readAll(...pieces: (string | Uint8Array)[]) {
  const body = new ReadableStream({
    start(stream) {
      for (const piece of pieces) stream.enqueue(typeof piece === 'string' ? encoder.encode(piece) : piece)
      stream.close()
    },
  })
  const events: StreamEvent[] = []
  for await (const event of readEventStream(async () => new Response(body), '', { signal }))
    events.push(event)
  return events
}

const values = (data: unknown, id = '') => ({ event: 'values', id, data })

// Data lines are joined by a line end before they are parsed as JSON, and an event without its
// closing blank line is dropped.
it.each([
  { name: 'one event', text: 'event: values\ndata: {"a":1}\n\n', events: [values({ a: 1 })] },
  {
    name: 'Windows line ends',
    text: 'event: values\r\nid: 7-0\r\ndata: 1\r\n\r\n',
    events: [values(1, '7-0')],
  },
  { name: 'heartbeats', text: ': still here\n\n:\n\nevent:values\ndata:1\n\n', events: [values(1)] },
  {
    name: 'data over several lines',
    text: 'event: values\ndata: [1,\ndata: 2]\n\n',
    events: [values([1, 2])],
  },
  {
    name: 'an id that holds for later events',
    text: 'id: 3\ndata: 1\n\ndata: "é: ü"\n\n',
    events: [
      { event: 'message', id: '3', data: 1 },
      { event: 'message', id: '3', data: 'é: ü' },
    ],
  },
  { name: 'an event cut off', text: 'event: values\ndata: 1\n\ndata: 2\n', events: [values(1)] },
])('reads $name, in one piece or byte by byte', async ({ text, events }) => {
  expect(await readAll(text)).toEqual(events)
  // Single bytes part "\r\n" and the two bytes of "é", so this covers what the decoder and the
  // parser carry from one piece to the next.
  expect(await readAll(...[...encoder.encode(text)].map((byte) => Uint8Array.of(byte)))).toEqual(events)
})

it('goes on behind the last event, and ends the request when the reader has enough', async () => {
  const cancel = vi.fn()
  const body = new ReadableStream({
    // Never closed: only leaving the loop can end this stream.
    start: (stream) => stream.enqueue(encoder.encode('data: 1\n\ndata: 2\n\n')),
    cancel,
  })
  const fetch = vi.fn(async () => new Response(body))
  for await (const { data } of readEventStream(fetch, 'https://runtime/stream', {
    signal,
    lastEventId: '0-0',
  })) {
    expect(data).toBe(1)
    // Leaving the loop runs the generator's `finally`, which cancels the body; the second event is
    // never given out.
    break
  }
  expect(fetch).toHaveBeenCalledWith('https://runtime/stream', {
    headers: { Accept: 'text/event-stream', 'Last-Event-ID': '0-0' },
    signal: expect.any(AbortSignal),
  })
  expect(cancel).toHaveBeenCalledOnce()
})

it('fails with the status of a refusal', async () => {
  // A generator does nothing before its first `next()`, so the refusal rejects that call.
  const refused = readEventStream(async () => new Response('{}', { status: 404 }), '', { signal })
  await expect(refused.next()).rejects.toMatchObject({ status: 404 })
})
