import { backoff } from '#common/backoff.ts'
import type { Clock } from '../../clock.ts'
import { bytesPerSecond } from './audio-journal.ts'
import type { LiveAudio } from './live-audio.ts'
import { choosePacing, type Pacing } from './pacing.ts'
import type { RelayMessage, RelayRequest, TranscriptTurn } from './relay-messages.ts'
import type { OpenRelaySocket, RelaySocket } from './relay-socket.ts'

/** An answer that takes longer never comes. */
const longestAnswer = 15_000
const longestSilence = 20_000
const mostQueued = 256 * 1024
/** Sound goes out this often; while there is none to send, a look each second is enough. */
const interval = 50
const restInterval = 1_000
/** After the end, without anything new said or sent. */
const longestStandstill = 120_000
/** The recording's upload waits for the end, and brings what is still missing. */
const longestEnd = 5 * 60_000
/** Of the running transcript, in characters. */
const mostShown = 1_200

type RelayEvents = {
  ready: () => void
  interrupted: () => void
  turn: (turn: TranscriptTurn) => void
  /** The end of the running transcript. */
  transcript: (text: string) => void
  /** How much of the sound the relay hasn't heard yet, in seconds. Told each second. */
  behind: (seconds: number) => void
  complete: () => void
  /** It can't go on: the transcript would be wrong. */
  failed: (error: Error) => void
}

type Options = {
  url: string
  /** The recording's. */
  id: string
  token: () => Promise<string>
  audio: Pick<LiveAudio, 'isResting' | 'length' | 'next' | 'read'>
  clock: Clock
  openSocket: OpenRelaySocket
  events: RelayEvents
}

/** Where the relay's stream stands. An "-ing" waits for the relay's answer. */
type Stream = 'none' | 'open' | 'suspending' | 'suspended' | 'resuming' | 'finishing'

/**
 * Brings a recording's sound to the transcription relay, over any number of connections. Sound always comes from the
 * audio journal, from where the relay says it stands; what is sent is never kept in memory.
 */
export function createRelayClient({ url, id, token, audio, clock, openSocket, events }: Options) {
  let socket: RelaySocket | undefined
  let stream: Stream = 'none'
  const now = clock.uptime
  let pacing: Pacing = choosePacing(now, {})
  let canSuspend = false
  /** Bytes of the journal that the relay has. */
  let sent = 0
  let furthest = 0
  let lastMessage = 0
  let lastProgress = 0
  let attempts = 0
  let finalText = ''
  let endedAt: number | undefined
  let isClosed = false
  let stopWaiting = () => {}
  let stopRetry: (() => void) | undefined
  let stopTicking = () => {}
  let lastReport = 0

  const request = (message: RelayRequest) => socket?.send(JSON.stringify(message))

  /** Gives up the connection unless the relay answers in time. */
  function expectAnswer() {
    stopWaiting()
    stopWaiting = clock.after(longestAnswer, reconnect)
  }

  async function connect() {
    try {
      const credentials = await token()
      if (isClosed) return
      const opened: RelaySocket = openSocket(url, {
        opened: () => {
          if (opened === socket) request({ type: 'start', id, token: credentials, idle: audio.isResting() })
        },
        message: (text) => {
          if (opened === socket) receive(text)
        },
        closed: () => {
          if (opened === socket) reconnect()
        },
      })
      socket = opened
      expectAnswer()
    } catch {
      // No token for now, or an address that can't be opened: later perhaps.
      reconnect()
    }
  }

  function dropSocket() {
    const dropped = socket
    socket = undefined
    stream = 'none'
    stopWaiting()
    dropped?.close()
  }

  function reconnect() {
    if (isClosed || stopRetry) return
    dropSocket()
    stopRetry = clock.after(backoff(attempts, { base: 500, doublings: 6 }), () => {
      stopRetry = undefined
      void connect()
    })
    attempts += 1
    events.interrupted()
  }

  function receive(text: string) {
    lastMessage = now()
    try {
      handle(JSON.parse(text))
    } catch (error) {
      events.failed(error instanceof Error ? error : new Error('Invalid transcript response'))
    }
  }

  function handle(message: RelayMessage) {
    switch (message.type) {
      case 'ready':
        return begin(message)
      case 'suspended':
        stopWaiting()
        stream = 'suspended'
        return pump()
      case 'transcript-turn': {
        const { key, text, final, segments } = message
        if (typeof key !== 'string' || typeof text !== 'string') return
        lastProgress = now()
        return events.turn({ key, text, final: final === true, segments })
      }
      case 'interim':
        return events.transcript(endOf(`${finalText} ${message.text}`))
      case 'final':
        finalText = endOf(`${finalText} ${message.segment.text}`)
        return events.transcript(finalText)
      case 'complete':
        close()
        if (message.transcript) events.transcript(message.transcript)
        return events.complete()
      case 'error':
        return reconnect()
    }
  }

  function begin(message: RelayMessage & { type: 'ready' }) {
    const position = typeof message.offset_frames === 'number' ? message.offset_frames * 2 : Number.NaN
    if (!Number.isInteger(position) || position < 0 || position > audio.length())
      throw new Error('Retained audio does not match transcript checkpoint')
    stopWaiting()
    canSuspend = message.idle_streams === true
    stream = message.suspended === true ? 'suspended' : 'open'
    pacing = choosePacing(now, message)
    sent = position
    attempts = 0
    finalText = message.transcript ?? ''
    events.transcript(finalText)
    events.ready()
    stopTicking()
    tick()
  }

  /** Sends one chunk, or says one thing. */
  function pump() {
    if (!socket || stream === 'none') return
    if (now() - lastMessage > longestSilence) return reconnect()
    if (socket.bufferedAmount > mostQueued) return
    try {
      if (stream === 'open') advance(socket)
      else if (stream === 'suspended') wake()
    } catch {
      reconnect()
    }
  }

  function advance(socket: RelaySocket) {
    const next = audio.next(sent, { all: !canSuspend })
    if (!next || next.from > sent) {
      stream = 'suspending'
      request({ type: 'suspend' })
      expectAnswer()
    } else if (next.to > sent) {
      const bytes = pacing.allowance(next.to - sent)
      if (bytes === 0) return
      socket.send(audio.read(sent, bytes))
      pacing.sent(bytes)
      sent += bytes
      if (sent > furthest) lastProgress = now()
      furthest = Math.max(furthest, sent)
    } else if (endedAt !== undefined) {
      stream = 'finishing'
      request({ type: 'finish' })
    }
  }

  function wake() {
    const next = audio.next(sent, { all: false })
    const isOver = endedAt !== undefined && (!next || next.from === next.to)
    if (isOver) {
      stream = 'finishing'
      request({ type: 'finish', offset_frames: audio.length() / 2 })
    } else if (next) {
      stream = 'resuming'
      request({ type: 'resume', offset_frames: next.from / 2 })
      expectAnswer()
    }
  }

  /** Bytes that the relay should hear and hasn't yet. */
  function unheard() {
    let bytes = 0
    let position = sent
    for (;;) {
      const next = audio.next(position, { all: !canSuspend })
      if (!next || next.to === next.from) return bytes
      bytes += next.to - next.from
      position = next.to
    }
  }

  function tick() {
    pump()
    const time = now()
    if (endedAt !== undefined) {
      if (time - Math.max(endedAt, lastProgress) >= longestStandstill || time - endedAt >= longestEnd)
        events.failed(new Error('Live transcript recovery timed out. Use Retry; audio is retained.'))
    } else if (stream !== 'none' && time - lastReport >= restInterval) {
      lastReport = time
      events.behind(unheard() / bytesPerSecond)
    }
    if (isClosed) return
    stopTicking = clock.after(stream === 'open' ? interval : restInterval, tick)
  }

  function close() {
    isClosed = true
    stopRetry?.()
    stopTicking()
    dropSocket()
  }

  return {
    connect() {
      void connect()
      tick()
    },
    /** Looks at once whether there is something to send or to say. */
    pump,
    /** Sends the rest of the sound; then the relay completes the transcript. */
    finish() {
      endedAt = now()
      pump()
    },
    close,
  }
}

export type RelayClient = ReturnType<typeof createRelayClient>

const endOf = (text: string) => text.trim().slice(-mostShown)
