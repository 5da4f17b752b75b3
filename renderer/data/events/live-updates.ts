import { useEffect, useEffectEvent } from 'react'
import type { ThreadEvent, ThreadEventType } from '#common/records/thread-event.ts'
import { watchEvents } from './event-bus.ts'

/** Gets the events since the last refresh, oldest first, or null when everything is to be read again. */
type Refresh = (events: ThreadEvent[] | null) => unknown
type EventFilter = (event: ThreadEvent) => boolean

const collectingTime = 100
const everyEvent: EventFilter = () => true

/** Lets the events of these types through. */
export const ofType =
  (...types: ThreadEventType[]): EventFilter =>
  ({ event_type }) =>
    types.includes(event_type)

/** For what nobody but its viewer needs. Once the page is seen again, everything is read anew in any case. */
export const whileSeen =
  (matches: EventFilter): EventFilter =>
  (event) =>
    !document.hidden && matches(event)

/**
 * Refreshes once for each burst of matching events, and never twice at a time. With `initial`, also once at the
 * start. A refresh that fails waits for the next event.
 */
export function watchUpdates(refresh: Refresh, matches = everyEvent, initial = false) {
  let batch: ThreadEvent[] | null = []
  let isRunning = false
  let isStopped = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function notify(event: ThreadEvent | null) {
    if (event && !matches(event)) return
    if (event) batch?.push(event)
    else batch = null
    schedule()
  }

  function schedule() {
    const hasNews = batch === null || batch.length > 0
    if (hasNews && !isRunning && !isStopped) timer ??= setTimeout(flush, collectingTime)
  }

  async function flush() {
    const events = batch
    timer = undefined
    batch = []
    isRunning = true
    try {
      await refresh(events)
    } catch {
      // The caller tells its user; here the next event starts another try.
    }
    isRunning = false
    schedule()
  }

  const unwatch = watchEvents(notify)
  if (initial) notify(null)
  return () => {
    isStopped = true
    unwatch()
    clearTimeout(timer)
  }
}

/** `watchUpdates` for as long as a view is on screen and `enabled`. Always calls the functions given last. */
export function useLiveUpdates(refresh: Refresh, matches = everyEvent, enabled = true) {
  const refreshNow = useEffectEvent(refresh)
  const matchesNow = useEffectEvent(matches)
  useEffect(() => {
    if (!enabled) return
    return watchUpdates(
      (events) => refreshNow(events),
      (event) => matchesNow(event),
    )
  }, [enabled])
}
