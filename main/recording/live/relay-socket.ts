import { WebSocket } from 'ws'

/** A connection to the relay. `closed` comes once, after every failure, too, unless this side closed it. */
export type RelaySocket = {
  send: (data: string | Uint8Array) => void
  close: () => void
  /** Bytes that wait to be sent. */
  readonly bufferedAmount: number
}

export type OpenRelaySocket = (
  url: string,
  events: { opened: () => void; message: (text: string) => void; closed: () => void },
) => RelaySocket

export const openRelaySocket: OpenRelaySocket = (url, { opened, message, closed }) => {
  const socket = new WebSocket(url, { perMessageDeflate: false })
  socket.on('open', opened)
  socket.on('message', (data) => message(String(data)))
  socket.on('close', closed)
  // A socket that fails closes right after. Without a listener the error would end the program.
  socket.on('error', () => undefined)
  return {
    send: (data) => socket.send(data),
    close: () => socket.close(),
    get bufferedAmount() {
      return socket.bufferedAmount
    },
  }
}
