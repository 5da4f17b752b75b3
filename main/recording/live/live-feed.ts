import { RealtimeClient, type WebSocketLikeConstructor } from '@supabase/realtime-js'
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

export const openLiveFeed: OpenLiveFeed = ({ origin, key, id, bot, owner, token, events }) => {
  const client = new RealtimeClient(`${origin.replace(/^http/, 'ws')}/realtime/v1`, {
    params: { apikey: key },
    transport: WebSocket as unknown as WebSocketLikeConstructor,
    // Asked again and again, also when nobody waits for the answer: a refusal must not end the program.
    accessToken: () => token().catch(() => null),
  })
  const insertions = { event: 'INSERT', schema: 'public', table: 'thread_events' } as const
  const channel = client
    .channel(`live-meeting-${id}`)
    .on<ThreadEvent>(
      'postgres_changes',
      { ...insertions, filter: `bot_id=eq.${bot}` },
      ({ new: { event_type } }) => {
        if (event_type === 'messages' || event_type === 'runs') events.chatChanged()
      },
    )
    .on<ThreadEvent>(
      'postgres_changes',
      { ...insertions, filter: `user_id=eq.${owner}` },
      ({ new: { event_type, entity_id } }) => {
        const isOurs = entity_id === id && (event_type === 'recordings' || event_type === 'meetings')
        if (isOurs) events.recordingChanged()
      },
    )
  let isClosed = false
  const subscribe = () => {
    if (isClosed) return
    channel.subscribe((status) => {
      if (status === 'SUBSCRIBED' && !isClosed) events.connected()
    })
  }
  // The channel is joined with the token that is known by then.
  client.setAuth().then(subscribe, subscribe)

  return {
    close() {
      isClosed = true
      client.removeAllChannels().catch(() => undefined)
      client.disconnect()
    },
  }
}
