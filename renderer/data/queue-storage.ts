import { type IDBPDatabase, openDB } from 'idb'

export type QueueKey = { owner: string; id: string }

/** Where a queue keeps its entries, so that they outlive the page. */
export type QueueStorage<Entry extends QueueKey> = {
  load(owner: string): Promise<Entry[]>
  read(key: QueueKey): Promise<Entry | undefined>
  put(entry: Entry): Promise<void>
  /** Writes the given fields of a stored entry. One that another tab has finished meanwhile stays gone. */
  update(key: QueueKey, fields: Partial<Entry>): Promise<void>
  remove(key: QueueKey): Promise<void>
}

/**
 * A queue's own database on this device. Operations resolve once their transaction is complete. Where the user lets
 * the site keep nothing, the queue lasts as long as the page.
 */
export function browserOutboxStorage<Entry extends QueueKey>(
  name = 'tandelo-message-outbox',
): QueueStorage<Entry> {
  let connection: Promise<IDBPDatabase> | undefined
  const memory = createMemoryStorage<Entry>()

  function connect() {
    const forget = () => {
      connection = undefined
    }
    connection ??= openDB(name, 1, {
      upgrade: (created) => void created.createObjectStore('messages', { keyPath: ['owner', 'id'] }),
      // The browser has closed it: the next operation opens a new one.
      terminated: forget,
    }).catch((error: unknown) => {
      forget()
      throw error
    })
    return connection
  }

  async function open(mode: IDBTransactionMode) {
    const transaction = (await connect()).transaction('messages', mode, { durability: 'strict' })
    return { messages: transaction.objectStore('messages'), done: transaction.done }
  }

  const stored: QueueStorage<Entry> = {
    async load(owner) {
      const { messages } = await open('readonly')
      return messages.getAll(IDBKeyRange.bound([owner], [owner, []]))
    },
    async read({ owner, id }) {
      const { messages } = await open('readonly')
      return messages.get([owner, id])
    },
    async put(entry) {
      const { messages, done } = await open('readwrite')
      await Promise.all([messages.put?.(entry), done])
    },
    async update({ owner, id }, fields) {
      const { messages, done } = await open('readwrite')
      const entry = await messages.get([owner, id])
      await Promise.all([entry && messages.put?.({ ...entry, ...fields }), done])
    },
    async remove({ owner, id }) {
      const { messages, done } = await open('readwrite')
      await Promise.all([messages.delete?.([owner, id]), done])
    },
  }

  /** Asked each time: the user may change their mind while the page is open. */
  const chosen = async () => {
    try {
      await connect()
      return stored
    } catch (error) {
      if (error instanceof DOMException && error.name === 'SecurityError') return memory
      throw error
    }
  }

  return {
    load: async (owner) => (await chosen()).load(owner),
    read: async (key) => (await chosen()).read(key),
    put: async (entry) => (await chosen()).put(entry),
    update: async (key, fields) => (await chosen()).update(key, fields),
    remove: async (key) => (await chosen()).remove(key),
  }
}

function createMemoryStorage<Entry extends QueueKey>(): QueueStorage<Entry> {
  const entries = new Map<string, Entry>()
  const nameOf = ({ owner, id }: QueueKey) => JSON.stringify([owner, id])
  return {
    load: async (owner) => [...entries.values()].filter((entry) => entry.owner === owner),
    read: async (key) => entries.get(nameOf(key)),
    async put(entry) {
      entries.set(nameOf(entry), entry)
    },
    async update(key, fields) {
      const entry = entries.get(nameOf(key))
      if (entry) entries.set(nameOf(key), { ...entry, ...fields })
    },
    async remove(key) {
      entries.delete(nameOf(key))
    },
  }
}
