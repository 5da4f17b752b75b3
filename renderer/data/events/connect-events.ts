import type { Session, SupabaseClient } from '@supabase/supabase-js'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { publishEvent } from './event-bus.ts'

const rememberedEvents = 2048
const recoveryDelay = 100

/**
 * Brings the changes to this user's data into the page. Tells all listeners to read again whenever some may have
 * been missed. Returns the function that disconnects.
 */
export function connectEvents(client: SupabaseClient, { user, access_token }: Session) {
  const closing = new AbortController()
  const { signal } = closing
  const delivered = new Set<string>()
  let recovery: ReturnType<typeof setTimeout> | undefined

  // Named anew each time: a channel that is still being removed would answer for its successor.
  const channel = client
    .channel(`thread-events-${user.id}-${crypto.randomUUID()}`)
    .on<ThreadEvent>(
      'postgres_changes',
      { event: 'INSERT', schema: 'public', table: 'thread_events', filter: `user_id=eq.${user.id}` },
      ({ new: event }) => receive(event),
    )

  async function subscribe() {
    await client.realtime.setAuth(access_token)
    if (signal.aborted) return
    channel.subscribe((status) => {
      if (status === 'SUBSCRIBED') publishEvent(null)
    })
  }

  function receive(event: ThreadEvent) {
    if (signal.aborted || event.user_id !== user.id || !event.id || delivered.has(event.id)) return
    delivered.add(event.id)
    const [oldest] = delivered
    if (delivered.size > rememberedEvents && oldest !== undefined) delivered.delete(oldest)
    publishEvent(event)
  }

  function recoverSoon() {
    recovery ??= setTimeout(() => {
      recovery = undefined
      publishEvent(null)
      // The next recovery tries again.
      reconnect().catch(() => {})
    }, recoveryDelay)
  }

  async function reconnect() {
    const { session } = (await client.auth.getSession()).data
    if (signal.aborted || session?.user.id !== user.id) return
    await client.realtime.setAuth(session.access_token).catch(() => {})
    if (!signal.aborted && !client.realtime.isConnected()) client.realtime.connect()
  }

  // Without live events, screens still read again at every recovery.
  subscribe().catch(() => {})
  addEventListener('online', recoverSoon, { signal })
  addEventListener('focus', recoverSoon, { signal })
  document.addEventListener(
    'visibilitychange',
    () => {
      if (document.visibilityState === 'visible') recoverSoon()
    },
    { signal },
  )

  return () => {
    closing.abort()
    clearTimeout(recovery)
    client.removeChannel(channel).catch(() => {})
  }
}
