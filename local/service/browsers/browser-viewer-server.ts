import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import type { ServiceContext } from '../context.ts'
import { computersOf, type RemoteInput } from './browser-computers.ts'

export const viewerPath = '/computer/live'

/** The live connection of each page that shows a cloud computer: pictures one way, clicks and keys the other. */
export function createViewerServer(context: ServiceContext) {
  const server = new WebSocketServer({ noServer: true })
  const computers = computersOf(context)

  function accept(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const key = new URL(request.url ?? '/', 'http://service').searchParams.get('key') ?? ''
    if (!computers.isCurrent(key)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n')
      return
    }
    server.handleUpgrade(request, socket, head, (client) => {
      const seat = computers.view(key, {
        show: (screen) => client.send(JSON.stringify(screen)),
        cut: () => client.terminate(),
      })
      if (!seat) return client.close()
      client.on('message', (data) => seat.take(JSON.parse(String(data)) as RemoteInput))
      client.on('close', seat.leave)
      // A broken connection closes right after: there is nobody left to tell.
      client.on('error', () => undefined)
    })
  }

  function close() {
    for (const client of server.clients) client.terminate()
    server.close()
  }

  return { accept, close }
}
