import { createPerOwner } from '../per-owner.ts'
import type { MessageBody, OutboxEntry } from './outbox-entry.ts'
import { guard, type OutboxOptions, openUserOutbox } from './user-outbox.ts'

const nothing: OutboxEntry[] = []

/** The messages on their way to the service, of whoever is signed in. */
export function createMessageOutbox(options: OutboxOptions) {
  const listeners = new Set<() => void>()
  const changed = () => {
    for (const listener of listeners) guard(listener)
  }
  const { of, current, setOwner } = createPerOwner((user) => openUserOutbox(user, options, changed))

  return {
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getSnapshot: () => current()?.entries() ?? nothing,

    /** Lists the messages of another user, or of none; resolves once they are loaded. */
    setOwner(next: string | null) {
      const loaded = setOwner(next)
      changed()
      return loaded
    },

    /** Resolves once the message is safe on the device; its delivery follows by itself. */
    async enqueue(user: string, path: string, body: MessageBody) {
      const outbox = of(user)
      const { id } = await outbox.admit(path, body)
      // Who has left and come back meanwhile has another one, which may not know of it yet.
      if (outbox !== current()) current()?.wake()
      return { queued: true as const, id }
    },
    /** Resolves with the service's answer, however long that takes; rejects when the service refuses the message. */
    send: async (user: string, path: string, body: MessageBody) => of(user).send(path, body),
    /** Lists a message that goes its own way: while `work` sends it, and then until the history shows it. */
    showWhile: async (user: string, path: string, body: MessageBody, work: () => Promise<void>) =>
      of(user).showWhile(path, body, work),

    /** Sends a failed message again, as its user asks, even if the runtime can't tell whether it has it. */
    retry: async (id: string) => current()?.retry(id),
    /** Forgets a message that can't be sent as it is. */
    discard: (id: string) => current()?.discard(id),
    /** Lets go of what the conversation's history shows by now, also of what was taken for failed. */
    reconcile: (path: string, savedIds: readonly string[]) => current()?.reconcile(path, savedIds),
    /** Tries everything now: the network or the user may be back. */
    wake: () => current()?.wake(),
  }
}
