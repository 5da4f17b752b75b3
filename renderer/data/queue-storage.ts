import type { IDBPObjectStore } from 'idb'
import { desktop } from './desktop.ts'
import { deviceDatabase } from './device-database.ts'

type QueueKey = { owner: string; id: string }

/** Where a queue keeps its entries, so that they outlive the page. */
export type QueueStorage<Entry extends QueueKey> = {
  load(owner: string): Promise<Entry[]>
  read(key: QueueKey): Promise<Entry | undefined>
  put(entry: Entry): Promise<void>
  /** Writes the given fields of a stored entry. One that another tab has finished meanwhile stays gone. */
  update(key: QueueKey, fields: Partial<Entry>): Promise<void>
  remove(key: QueueKey): Promise<void>
}

type Messages = IDBPObjectStore<unknown, ['messages'], 'messages', IDBTransactionMode>

/** How browsers say that the user lets the site keep nothing, or that the device is full. */
const keepsNothing = ['SecurityError', 'QuotaExceededError', 'DataError', 'UnknownError']

/**
 * A queue's own database on this device. Operations resolve once their transaction is complete. What the device can't
 * keep lasts as long as the page.
 */
export function browserOutboxStorage<Entry extends QueueKey>(
  name = 'tandelo-message-outbox',
): QueueStorage<Entry> {
  const connect = deviceDatabase(
    name,
    (created) => void created.createObjectStore('messages', { keyPath: ['owner', 'id'] }),
  )
  const memory = new Map<string, Entry>()
  /** Entries on their way to the device: big files take a moment. */
  let arriving = 0
  const nameOf = ({ owner, id }: QueueKey) => JSON.stringify([owner, id])

  // Nobody loses it unasked. On the desktop this would keep the window from closing, without a word.
  if (!desktop) {
    addEventListener('beforeunload', (event) => (arriving > 0 || memory.size > 0) && event.preventDefault())
  }

  /** Gives nothing when the device can't do it. It is asked each time: the user may make room, or change their mind. */
  async function onDevice<Result>(
    mode: IDBTransactionMode,
    work: (messages: Messages) => Promise<Result>,
    tolerated = keepsNothing,
  ): Promise<{ result: Result } | undefined> {
    try {
      const transaction = (await connect()).transaction('messages', mode, { durability: 'strict' })
      const working = work(transaction.objectStore('messages'))
      working.catch(() => {}) // The transaction knows the reason, with one exception:
      await transaction.done.catch(async (error: unknown) => {
        // One that ends over a refused request may only know that it was aborted. WebKit's private windows refuse files.
        if (error instanceof DOMException && error.name === 'AbortError') await working
        throw error
      })
      return { result: await working }
    } catch (error) {
      if (error instanceof DOMException && tolerated.includes(error.name)) return undefined
      throw error
    }
  }

  async function read(key: QueueKey): Promise<Entry | undefined> {
    const held = memory.get(nameOf(key))
    if (held) return held
    // An entry that can't be read for a while isn't one that has gone: only a blocked site has none.
    const get = (messages: Messages) => messages.get([key.owner, key.id])
    return (await onDevice('readonly', get, ['SecurityError']))?.result
  }

  async function put(entry: Entry) {
    arriving += 1
    const putting = onDevice('readwrite', async (messages) => messages.put?.(entry))
    const stored = await putting.finally(() => {
      arriving -= 1
    })
    if (stored) memory.delete(nameOf(entry))
    else memory.set(nameOf(entry), entry)
  }

  async function remove(key: QueueKey) {
    await onDevice('readwrite', async (messages) => messages.delete?.([key.owner, key.id]))
    memory.delete(nameOf(key))
  }

  return {
    read,
    put,
    remove,

    async load(owner) {
      const range = IDBKeyRange.bound([owner], [owner, []])
      const stored = await onDevice('readonly', (messages) => messages.getAll(range))
      const kept = (stored?.result ?? []).filter((entry) => !memory.has(nameOf(entry)))
      return [...kept, ...[...memory.values()].filter((entry) => entry.owner === owner)]
    },

    async update(key, fields) {
      const change = async (messages: Messages) => {
        const entry = await messages.get([key.owner, key.id])
        if (entry) await messages.put?.({ ...entry, ...fields })
      }
      if (!memory.has(nameOf(key)) && (await onDevice('readwrite', change))) return
      const entry = await read(key)
      if (!entry) return
      // A full device has room for the new version once the old one has gone.
      await remove(key)
      await put({ ...entry, ...fields })
    },
  }
}
