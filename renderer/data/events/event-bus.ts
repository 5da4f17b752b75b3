import type { ThreadEvent } from '#common/records/thread-event.ts'

/** Null says that events may have been missed: everything is to be read again. */
type EventListener = (event: ThreadEvent | null) => void

const listeners = new Set<EventListener>()

/** Hears of every change to the user's data at once. Screens that only reload want `watchUpdates`. */
export function watchEvents(listener: EventListener) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function publishEvent(event: ThreadEvent | null) {
  for (const listener of listeners) {
    try {
      listener(event)
    } catch (error) {
      console.error('A listener failed on a live event:', error)
    }
  }
}
