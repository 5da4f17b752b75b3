import type { IDBPObjectStore } from 'idb'
import { deviceDatabase } from './device-database.ts'

type Options = {
  database: string
  store: string
  /** How many records stay: the ones saved last. */
  limit: number
}

type Saved<Fields> = Fields & { saved: number }

type Records = IDBPObjectStore<unknown, [string], string, 'readwrite'>

const clearAll = new Set<() => Promise<void>>()

/** Empties every store of such records that the page has used. */
export async function forgetCachedRecords() {
  await Promise.all([...clearAll].map((clear) => clear()))
}

/**
 * Records that outlive the page but may be lost at any time. Every operation resolves once its transaction is
 * complete, and also when the device can't store: a cache never breaks a screen.
 */
export function createCachedRecords<Fields extends object>({ database, store, limit }: Options) {
  const open = deviceDatabase(
    database,
    (created) => void created.createObjectStore(store).createIndex('saved', 'saved'),
  )

  async function change(work: (records: Records) => Promise<unknown>) {
    try {
      const transaction = (await open()).transaction(store, 'readwrite')
      await Promise.all([work(transaction.store), transaction.done])
    } catch {
      // The record is read from the service again.
    }
  }

  clearAll.add(() => change((records) => records.clear()))

  return {
    async get(key: string): Promise<Saved<Fields> | undefined> {
      try {
        return await (await open()).get(store, key)
      } catch {
        return undefined
      }
    },
    put: (key: string, fields: Fields) =>
      change(async (records) => {
        // Databases that an earlier version of the app has made lack this index.
        const bySaved = records.indexNames.contains('saved') ? records.index('saved') : undefined
        // Later than all others, also after the clock was set back.
        const newest = await bySaved?.openKeyCursor(null, 'prev')
        const saved = Math.max(Date.now(), newest ? Number(newest.key) + 1 : 0)
        await records.put({ ...fields, saved }, key)
        if ((await records.count()) <= limit) return
        const oldestFirst = bySaved ? await bySaved.getAllKeys() : await sortBySaved(records)
        await Promise.all(oldestFirst.slice(0, -limit).map((each) => records.delete(each)))
      }),
    delete: (key: string) => change((records) => records.delete(key)),
    deleteStartingWith: (prefix: string) =>
      change((records) => records.delete(IDBKeyRange.bound(prefix, `${prefix}\uffff`))),
  }
}

async function sortBySaved(records: Records) {
  const [keys, values] = await Promise.all([records.getAllKeys(), records.getAll()])
  const saved = new Map(keys.map((key, index) => [key, (values[index] as Saved<object>).saved]))
  return keys.sort((a, b) => (saved.get(a) ?? 0) - (saved.get(b) ?? 0))
}
