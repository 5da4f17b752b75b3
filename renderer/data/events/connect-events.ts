import type { Session } from '@supabase/auth-js'
import type { RealtimeChannel } from '@supabase/realtime-js'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import type { Backend } from '../client/create-backend.ts'
import { createRetryTimer } from '../retry-timer.ts'
import { publishEvent } from './event-bus.ts'

const rememberedEvents = 2048
const recoveryDelay = 100

/**
 * Brings the changes to this user's data into the page. Tells all listeners to read again whenever some may have
 * been missed. Returns the function that disconnects.
 */
export function connectEvents(client: Backend, { user, access_token }: Session) {
  const closing = new AbortController()
  const { signal } = closing
  const delivered = new Set<string>()
  let recovery: ReturnType<typeof setTimeout> | undefined

  // Named anew each time: a channel that is still being removed would answer for its successor.
  let channel: RealtimeChannel | undefined

  async function subscribe() {
    const realtime = await client.realtime()
    await realtime.setAuth(access_token)
    if (signal.aborted) return
    // Nobody has used it since a sign-out. A channel made now would go with it.
    if (realtime.isDisconnecting()) throw new Error('The connection is being closed')
    channel = realtime
      .channel(`thread-events-${user.id}-${crypto.randomUUID()}`)
      .on<ThreadEvent>(
        'postgres_changes',
        { event: 'INSERT', schema: 'public', table: 'thread_events', filter: `user_id=eq.${user.id}` },
        ({ new: event }) => receive(event),
      )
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
    const realtime = await client.realtime()
    await realtime.setAuth(session.access_token).catch(() => {})
    if (!signal.aborted && !realtime.isConnected()) realtime.connect()
  }

  // Until it succeeds, screens still read again at every recovery.
  const join = () => subscribe().catch(() => signal.aborted || retries.schedule())
  const retries = createRetryTimer(join)
  void join()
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
    retries.end()
    const left = channel
    if (left)
      client
        .realtime()
        .then((realtime) => realtime.removeChannel(left))
        .catch(() => {})
  }
}
