/*
 * Binds a server to this computer's own address and tells whether a failure means a busy port. A
 * port that was asked for is tried once; otherwise the search counts upwards.
 */
import { once } from 'node:events'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Opens the port that was asked for, else the first free one from `first` on. Returns the server's address. */
export async function listen(server: Server, { asked, first }: { asked?: number; first: number }) {
  if (asked !== undefined && !(Number.isInteger(asked) && asked >= 0 && asked <= 65_535)) {
    throw new Error('A port is a whole number up to 65535.')
  }
  for (let port = asked ?? first; ; port++) {
    try {
      server.listen(port, '127.0.0.1')
      // Rejects when the server emits an error, which brings a busy port to the catch below.
      await once(server, 'listening')
      // Read back from the server, since port 0 becomes another number.
      return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    } catch (error) {
      if (!isPortInUse(error)) throw error
      if (asked !== undefined) {
        throw new Error(`Port ${port} is in use by another program. Close it or choose another port.`, {
          cause: error,
        })
      }
    }
  }
}

export function isPortInUse(error: unknown) {
  return error instanceof Error && 'code' in error && error.code === 'EADDRINUSE'
}
