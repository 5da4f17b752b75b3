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

/** A queue's own database on this device. Operations resolve once their transaction is complete. */
export function browserOutboxStorage<Entry extends QueueKey>(
  name = 'tandelo-message-outbox',
): QueueStorage<Entry> {
  let connection: Promise<IDBDatabase> | undefined

  function connect() {
    connection ??= openDatabase(name, () => {
      connection = undefined
    }).catch((error: unknown) => {
      connection = undefined
      throw error
    })
    return connection
  }

  async function run<Result>(
    mode: IDBTransactionMode,
    work: (messages: IDBObjectStore) => IDBRequest<Result>,
  ): Promise<Result> {
    const database = await connect()
    return new Promise((resolve, reject) => {
      const transaction = database.transaction('messages', mode, { durability: 'strict' })
      const request = work(transaction.objectStore('messages'))
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error ?? new Error('Cannot save outgoing message'))
    })
  }

  return {
    load: (owner) => run('readonly', (messages) => messages.getAll(IDBKeyRange.bound([owner], [owner, []]))),
    read: ({ owner, id }) => run('readonly', (messages) => messages.get([owner, id])),
    async put(entry) {
      await run('readwrite', (messages) => messages.put(entry))
    },
    async update({ owner, id }, fields) {
      await run('readwrite', (messages) => {
        const stored: IDBRequest<Entry | undefined> = messages.get([owner, id])
        stored.onsuccess = () => {
          if (stored.result) messages.put({ ...stored.result, ...fields })
        }
        return stored
      })
    },
    remove: ({ owner, id }) => run('readwrite', (messages) => messages.delete([owner, id])),
  }
}

/** `lost` is called when the browser has closed the connection: the next operation opens a new one. */
function openDatabase(name: string, lost: () => void) {
  return new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open(name, 1)
    opening.onupgradeneeded = () => {
      opening.result.createObjectStore('messages', { keyPath: ['owner', 'id'] })
    }
    opening.onsuccess = () => {
      opening.result.onclose = lost
      resolve(opening.result)
    }
    opening.onerror = () => reject(opening.error)
  })
}
