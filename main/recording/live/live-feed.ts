import type { RealtimeClient, WebSocketLikeConstructor } from '@supabase/realtime-js'
import { WebSocket } from 'ws'
import type { ThreadEvent } from '#common/records/thread-event.ts'

type Options = {
  /** Of the hosted backend. */
  origin: string
  key: string
  /** The recording's. */
  id: string
  bot: string
  owner: string
  token: () => Promise<string>
  events: {
    /** What came before may have been missed. */
    connected: () => void
    /** The bot's conversation or its runs have changed. */
    chatChanged: () => void
    recordingChanged: () => void
  }
}

/** The service's news of one meeting. */
export type LiveFeed = { close: () => void }
export type OpenLiveFeed = (options: Options) => LiveFeed

export const openLiveFeed: OpenLiveFeed = (options) => {
  let client: RealtimeClient | undefined
  let isClosed = false

  async function open() {
    // The library is only there while a meeting is recorded.
    const library = await import('@supabase/realtime-js')
    if (isClosed) return
    const opened = connect(library.RealtimeClient, options)
    client = opened
    // The channel is joined with the token that is known by then.
    await opened.setAuth().catch(() => undefined)
    if (!isClosed) subscribe(opened, options)
  }
  void open()

  return {
    close() {
      isClosed = true
      client?.removeAllChannels().catch(() => undefined)
      client?.disconnect()
    },
  }
}

function connect(Client: typeof RealtimeClient, { origin, key, token }: Options) {
  return new Client(`${origin.replace(/^http/, 'ws')}/realtime/v1`, {
    params: { apikey: key },
    transport: WebSocket as unknown as WebSocketLikeConstructor,
    // Asked again and again, also when nobody waits for the answer: a refusal must not end the program.
    accessToken: () => token().catch(() => null),
  })
}

function subscribe(client: RealtimeClient, { id, bot, owner, events }: Options) {
  const rows = { event: 'INSERT', schema: 'public', table: 'thread_events' } as const
  client
    .channel(`live-meeting-${id}`)
    .on<ThreadEvent>(
      'postgres_changes',
      { ...rows, filter: `bot_id=eq.${bot}` },
      ({ new: { event_type } }) => {
        if (event_type === 'messages' || event_type === 'runs') events.chatChanged()
      },
    )
    .on<ThreadEvent>('postgres_changes', { ...rows, filter: `user_id=eq.${owner}` }, ({ new: event }) => {
      const isOurs = event.entity_id === id && ['recordings', 'meetings'].includes(event.event_type)
      if (isOurs) events.recordingChanged()
    })
    .subscribe((status) => {
      if (status === 'SUBSCRIBED') events.connected()
    })
}
