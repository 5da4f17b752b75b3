import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import type { HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { MiddlewareHandler } from 'hono'
import type { Interference, RecordedRequest, RequestPattern } from './contract.ts'

type RequestMatch = RequestPattern | ((request: RecordedRequest) => boolean)

/** Decides what happens to a request; nothing returned leaves it alone. */
type FaultRule = (request: RecordedRequest) => Interference | undefined

/** The log stays useful in a service that runs for days. */
const mostRecorded = 20_000

/** Sees every request before its service does: keeps a record, and spoils answers when a test asks for it. */
export function createTraffic({ now, closing }: { now: () => number; closing: AbortSignal }) {
  const recorded: RecordedRequest[] = []
  const rules = new Set<FaultRule>()
  const held = new Set<() => void>()

  /** Waits for the next release, or until `over`. */
  function hold(over = closing) {
    return new Promise<void>((resolve) => {
      const letGo = () => {
        held.delete(letGo)
        resolve()
      }
      if (over.aborted) return resolve()
      held.add(letGo)
      over.addEventListener('abort', letGo, { once: true })
    })
  }

  /** Every request goes through `rule` until the returned function is called. The first rule with an answer wins. */
  function faults(rule: FaultRule) {
    rules.add(rule)
    return () => void rules.delete(rule)
  }

  /** Spoils the next matching request, or the next few. Several of these apply in the order they were given. */
  function next(match: RequestMatch, interference: Interference, times = 1) {
    const matches = typeof match === 'string' ? matchPattern(match) : match
    let left = times
    const undo = faults((request) => {
      if (!matches(request)) return undefined
      left -= 1
      if (left === 0) undo()
      return interference
    })
    return undo
  }

  /** Lets everything go that is held right now, and tells whether there was anything. */
  function release() {
    const wasHolding = held.size > 0
    for (const letGo of [...held]) letGo()
    return wasHolding
  }

  async function meet(request: RecordedRequest) {
    recorded.push(request)
    if (recorded.length > mostRecorded) recorded.shift()
    let interference: Interference = {}
    for (const rule of rules) {
      const answer = rule(request)
      if (!answer) continue
      interference = answer
      break
    }
    // A service that closes doesn't wait: the connection ends anyway.
    if (interference.delay)
      await wait(interference.delay, undefined, { signal: closing }).catch(() => undefined)
    if (interference.hold) await hold()
    return interference
  }

  function watch(service: RecordedRequest['service']): MiddlewareHandler<{ Bindings: HttpBindings }> {
    return async (context, proceed) => {
      const { method, url } = context.req
      const { pathname, search } = new URL(url)
      const request: RecordedRequest = {
        service,
        method,
        path: pathname + search,
        headers: context.req.header(),
        body: await readBody(context.req.raw),
        at: now(),
      }
      const { status, body, drop, silence } = await meet(request)
      const cut = () => {
        const { socket } = context.env.incoming
        // A browser repeats a request by itself, unseen by its page, when a connection that it used before ends
        // without a single byte.
        socket.end('H', () => socket.destroy())
        return RESPONSE_ALREADY_SENT
      }
      if (drop === 'request') return cut()
      if (silence === 'request') return RESPONSE_ALREADY_SENT
      if (status !== undefined || body !== undefined) {
        request.status = status ?? 200
        const content = body ?? { detail: 'The service is not available right now.' }
        return typeof content === 'string'
          ? new Response(content, { status: request.status })
          : Response.json(content, { status: request.status })
      }
      await proceed()
      if (drop === 'answer') {
        context.res = cut()
        return
      }
      if (silence === 'answer') {
        context.res = RESPONSE_ALREADY_SENT
        return
      }
      if (silence === 'half') context.res = await halfOf(context.res)
      request.status = context.res.status
    }
  }

  /** Whether a socket may open: an outage closes this road too. */
  async function admit({ url = '/', headers }: IncomingMessage) {
    const request: RecordedRequest = {
      service: 'api',
      method: 'GET',
      path: url,
      headers: Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)])),
      at: now(),
    }
    const { status, drop, silence } = await meet(request)
    if (status !== undefined || drop || silence) return false
    request.status = 101
    return true
  }

  return { requests: () => [...recorded], faults, next, hold, release, watch, admit }
}

export type Traffic = ReturnType<typeof createTraffic>

function matchPattern(pattern: RequestPattern) {
  const [path = '', method] = pattern.split(' ').reverse()
  const wanted = path.split('/').slice(1)
  return (request: RecordedRequest) => {
    const pieces = request.path.replace(/\?.*$/, '').split('/').slice(-wanted.length)
    return (
      (!method || method === request.method) &&
      wanted.every(
        (piece, position) => piece === pieces[position] || (piece.startsWith(':') && pieces[position]),
      )
    )
  }
}

/** The first half of an answer, whose end never comes. */
async function halfOf(answer: Response) {
  const bytes = new Uint8Array(await answer.arrayBuffer())
  const body = new ReadableStream({
    start: (stream) => stream.enqueue(bytes.subarray(0, Math.ceil(bytes.length / 2))),
  })
  const { status, headers } = answer
  return new Response(body, { status, headers })
}

async function readBody(request: Request): Promise<unknown> {
  if (request.method === 'GET' || request.method === 'HEAD') return undefined
  const bytes = await request.clone().arrayBuffer()
  if (bytes.byteLength === 0) return undefined
  const type = request.headers.get('content-type') ?? ''
  if (!/json|text|urlencoded/.test(type)) return bytes.byteLength
  const text = new TextDecoder().decode(bytes)
  if (!type.includes('json')) return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
