import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import type { ServiceContext } from '../context.ts'
import { createRelay } from './relay.ts'

export const relayPath = '/v1/live'

/** Clients take a relay that says nothing for 20 seconds for a broken one. */
const signInterval = 10_000

/** The transcription relay, as clients reach it. */
export function createRelayServer({ sessions }: ServiceContext) {
  const server = new WebSocketServer({ noServer: true })
  const relay = createRelay({
    accountOf(token) {
      const known = sessions.read(token)
      return known?.isOpen ? known.account : undefined
    },
  })
  const signs = setInterval(() => {
    for (const client of server.clients) client.send('{"type":"alive"}')
  }, signInterval)
  signs.unref()

  function serve(socket: WebSocket) {
    const connection = relay.serve({ send: (text) => socket.send(text), close: () => socket.close() })
    socket.on('message', (data, isBinary) => {
      if (isBinary) connection.takeSound(data as Buffer)
      else connection.takeText(String(data))
    })
    socket.on('close', connection.left)
    // A broken connection closes right after: there is nobody left to tell.
    socket.on('error', () => undefined)
  }

  /** Cuts every open connection, as an outage does. */
  function disconnect() {
    for (const client of server.clients) client.terminate()
  }

  return {
    accept: (request: IncomingMessage, socket: Duplex, head: Buffer) =>
      server.handleUpgrade(request, socket, head, serve),
    disconnect,
    close() {
      clearInterval(signs)
      disconnect()
      server.close()
    },
  }
}
