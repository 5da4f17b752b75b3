/** Events kept in order, so that a reader who comes late or comes back misses none. */
export function createEventLog<Event>() {
  const events: Event[] = []
  let ended = false
  let changed = Promise.withResolvers<void>()
  const wake = () => {
    changed.resolve()
    changed = Promise.withResolvers()
  }

  return {
    add(event: Event) {
      events.push(event)
      wake()
    },
    end() {
      ended = true
      wake()
    },
    get length() {
      return events.length
    },
    /** Gives each event behind the first `skipped` ones with its number, until the log or the signal ends. */
    async *read(skipped: number, signal: AbortSignal) {
      const aborted = new Promise<void>((resolve) =>
        signal.addEventListener('abort', () => resolve(), { once: true }),
      )
      for (let index = skipped; !signal.aborted; ) {
        const event = events[index]
        if (event !== undefined) yield { number: ++index, event }
        else if (ended) return
        else await Promise.race([changed.promise, aborted])
      }
    },
  }
}

export type EventLog<Event> = ReturnType<typeof createEventLog<Event>>
