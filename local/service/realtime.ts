/*
 * Serves a WebSocket feed that tells clients about announced thread events. An upgrade request
 * passes `accept`, then `serve` keeps the channels which that connection has joined. The world has
 * a single listener here, which hands each event to the `deliver` function of every open
 * connection. `deliver` matches the event against the channel's requested changes and then checks
 * the channel's token, so a client gets only rows of the user whose token it holds.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import type { ServiceContext } from './context.ts'

type Frame = { join_ref: string | null; ref: string | null; topic: string; event: string; payload: unknown }

type RequestedChange = { event: string; schema: string; table?: string; filter?: string }

/**
 * `joinRef` is the reference the client sent when it joined; `push` repeats it so that the client
 * can tell which join a message belongs to.
 */
type Channel = { joinRef: string | null; token: string; changes: (RequestedChange & { id: number })[] }

const columns = ['id', 'user_id', 'event_type', 'operation', 'entity_id', 'bot_id', 'peer_bot_id']

/** The hosted backend's live feed: rows of `thread_events`, to the clients of the user they belong to. */
export function createRealtime({ world, sessions, addresses, now }: ServiceContext) {
  // With `noServer` the HTTP server stays with the caller, which has to pass its upgrade requests
  // to `accept`.
  const server = new WebSocketServer({ noServer: true })
  const deliveries = new Set<(event: ThreadEvent) => void>()
  const stopListening = world.onAnnounce((event) => {
    for (const deliver of deliveries) deliver(event)
  })
  // Shared by all connections, so no two requested changes get the same id.
  let lastId = 0

  function accept(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://service')
    if (pathname !== '/realtime/v1/websocket' || searchParams.get('apikey') !== addresses.supabaseAnonKey) {
      // An upgrade has no response object, so the refusal is written to the raw socket as a
      // complete HTTP answer.
      socket.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n')
      return
    }
    server.handleUpgrade(request, socket, head, serve)
  }

  function serve(client: WebSocket) {
    const channels = new Map<string, Channel>()
    const send = (frame: Frame) => client.send(writeFrame(frame))
    const push = (topic: string, event: string, payload: unknown) =>
      send({ join_ref: channels.get(topic)?.joinRef ?? null, ref: null, topic, event, payload })

    client.on('message', (data, isBinary) => {
      // Binary frames carry broadcasts between clients, which this feed doesn't have.
      const frame = isBinary ? undefined : readFrame(data)
      if (!frame) return
      const { topic, event, payload } = frame
      // Spreading the frame keeps its `ref`, by which the client matches the reply to its request.
      const reply = (response: object) =>
        send({ ...frame, event: 'phx_reply', payload: { status: 'ok', response } })
      const token = readToken(payload)

      if (event === 'heartbeat') reply({})
      else if (event === 'phx_join') {
        const changes = readChanges(payload).map((change) => ({ ...change, id: ++lastId }))
        // Joining a topic again replaces the earlier channel, with its token and changes.
        channels.set(topic, { joinRef: frame.join_ref, token, changes })
        // The client learns the ids here, before any row can arrive that names them.
        reply({ postgres_changes: changes })
        if (changes.length === 0) return
        const message = 'Subscribed to PostgreSQL'
        push(topic, 'system', { channel: topic, extension: 'postgres_changes', status: 'ok', message })
      } else if (event === 'access_token') {
        const channel = channels.get(topic)
        // The token is looked up for each matching event, so a renewed one counts from the next
        // event on, without a new join.
        if (channel) channel.token = token
      } else if (event === 'phx_leave') {
        reply({})
        // Has to come before the channel is deleted, because `push` reads `joinRef` from it.
        push(topic, 'phx_close', {})
        channels.delete(topic)
      }
    })

    function deliver(event: ThreadEvent) {
      for (const [topic, { token, changes }] of channels) {
        // One event gives at most one message per channel, carrying the ids of all changes that
        // match it.
        const ids = changes.filter((change) => covers(change, event)).map(({ id }) => id)
        if (ids.length === 0) continue
        // Filters only narrow: what a client may see is decided by whose token it holds.
        const reader = sessions.read(token)
        // Expiry shows only when a matching event comes along. The channel is then told and
        // removed, while the connection and its other channels stay.
        if (!reader) {
          const message = 'Access token has expired'
          push(topic, 'system', { channel: topic, extension: 'system', status: 'error', message })
          push(topic, 'phx_error', {})
          channels.delete(topic)
        } else if (reader.account.user.id === event.user_id) {
          const data = {
            type: 'INSERT',
            schema: 'public',
            table: 'thread_events',
            commit_timestamp: new Date(now()).toISOString(),
            columns: columns.map((name) => ({ name, type: 'text' })),
            record: event,
            errors: null,
          }
          push(topic, 'postgres_changes', { ids, data })
        }
      }
    }
    deliveries.add(deliver)
    // Without this, events would still be sent to clients that have gone.
    client.on('close', () => deliveries.delete(deliver))
    // A broken connection closes right after: there is nobody left to tell.
    client.on('error', () => undefined)
  }

  /** Cuts every open connection, as an outage does. */
  function disconnect() {
    for (const client of server.clients) client.terminate()
  }

  function close() {
    // Listening stops first, so that no event is handed to connections that are being cut.
    stopListening()
    disconnect()
    server.close()
  }

  return { accept, disconnect, close }
}

function covers({ event, schema, table, filter }: RequestedChange, row: ThreadEvent) {
  // A missing or empty value and "*" match everything.
  const wanted = (text: string | undefined, value: string) => !text || text === '*' || text === value
  if (!wanted(event, 'INSERT') || !wanted(schema, 'public') || !wanted(table, 'thread_events')) return false
  if (!filter) return true
  // Only equality is understood: "bot_id=eq.7" splits into "bot_id" and "7". With another operator
  // `column` stays undefined, so the change matches no row.
  const [, column, value] = /^(\w+)=eq\.(.*)$/.exec(filter) ?? []
  return Object.entries(row).some(([name, held]) => name === column && held === value)
}

/** Version 2 of the protocol, which clients speak unless told otherwise. */
function readFrame(data: RawData): Frame {
  const [join_ref, ref, topic, event, payload] = JSON.parse(String(data))
  return { join_ref, ref, topic, event, payload }
}

const writeFrame = ({ join_ref, ref, topic, event, payload }: Frame) =>
  JSON.stringify([join_ref, ref, topic, event, payload])

function readToken(payload: unknown) {
  const { access_token } = (payload ?? {}) as { access_token?: unknown }
  // A missing token becomes an empty string, so the channel exists and its token is judged when an
  // event matches.
  return typeof access_token === 'string' ? access_token : ''
}

function readChanges(payload: unknown): RequestedChange[] {
  const { config } = (payload ?? {}) as { config?: { postgres_changes?: RequestedChange[] } }
  return config?.postgres_changes ?? []
}
