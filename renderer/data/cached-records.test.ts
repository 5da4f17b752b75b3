/*
 * Checks which cached records stay, which go, and that a failing store doesn't reach the caller.
 * `options` names a new database on each call, so tests don't see one another's records; a test
 * that needs the same data twice passes the same object again. Mocked times decide what counts as
 * saved last, and they are restored after each test.
 */
import type { IDBPDatabase } from 'idb'
import { afterEach, expect, it, vi } from 'vitest'
import { createCachedRecords } from './cached-records.ts'

afterEach(() => vi.restoreAllMocks())

const options = (limit = 10) => ({ database: `cache-${crypto.randomUUID()}`, store: 'notes', limit })

it('keeps the records saved last, also for the next page', async () => {
  const ofThisTest = options(2)
  const records = createCachedRecords<{ text: string }>(ofThisTest)
  const now = vi.spyOn(Date, 'now')
  // The index serves as the clock: `a` is saved at 0, `b` at 1, `a` again at 2, `c` at 3. With a
  // limit of 2, `c` is one too many and `b`, now the oldest, goes.
  for (const [saved, key] of ['a', 'b', 'a', 'c'].entries()) {
    now.mockReturnValue(saved)
    await records.put(key, { text: `${key}${saved}` })
  }
  const afterReload = createCachedRecords<{ text: string }>(ofThisTest)
  expect(await Promise.all(['a', 'b', 'c'].map(afterReload.get))).toEqual([
    { text: 'a2', saved: 2 },
    undefined,
    { text: 'c3', saved: 3 },
  ])
})

it('keeps the records saved last also in a database that an earlier version has made', async () => {
  const { openDB } = await import('idb')
  const ofThisTest = options(2)
  // This store has no `saved` index, so `put` has to sort the records itself to find the oldest.
  const upgrade = (made: IDBPDatabase) => void made.createObjectStore(ofThisTest.store)
  const earlier = await openDB(ofThisTest.database, 1, { upgrade })
  await earlier.put(ofThisTest.store, { text: 'old', saved: 1 }, 'b')
  earlier.close()
  const records = createCachedRecords<{ text: string }>(ofThisTest)
  const now = vi.spyOn(Date, 'now')
  for (const [index, key] of ['c', 'a'].entries()) {
    now.mockReturnValue(index + 2)
    await records.put(key, { text: key })
  }
  const left = await Promise.all(['a', 'b', 'c'].map(records.get))
  expect(left.map((record) => record?.text)).toEqual(['a', undefined, 'c'])
})

it('still takes new records after the clock was set back', async () => {
  const records = createCachedRecords<{ text: string }>(options(2))
  const now = vi.spyOn(Date, 'now').mockReturnValue(2_000)
  for (const key of ['a', 'b']) await records.put(key, { text: key })
  // Times continue from the newest record: `a` has 2000, `b` 2001, `c` gets 2002 and `d` 2003.
  // With the plain clock `c` would get 1000 and be deleted as the oldest by its own `put`.
  now.mockReturnValue(1_000)
  for (const key of ['c', 'd']) await records.put(key, { text: key })
  const left = await Promise.all(['a', 'b', 'c', 'd'].map(records.get))
  expect(left.map((record) => record?.text)).toEqual([undefined, undefined, 'c', 'd'])
})

it('forgets one record, or all whose key starts alike', async () => {
  const records = createCachedRecords<{ text: string }>(options())
  for (const key of ['api:ada:1', 'api:ada:2', 'api:adam:1', 'api:ben:1'])
    await records.put(key, { text: key })
  // The closing colon matters: without it the range would also cover `api:adam:1`.
  await records.deleteStartingWith('api:ada:')
  await records.delete('api:ben:1')
  const left = await Promise.all(['api:ada:1', 'api:ada:2', 'api:adam:1', 'api:ben:1'].map(records.get))
  expect(left.map((record) => record?.text)).toEqual([undefined, undefined, 'api:adam:1', undefined])
})

it('gives nothing and takes everything while the device refuses to store', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Storage is off', 'SecurityError')
  })
  const records = createCachedRecords<{ text: string }>(options())
  await records.put('a', { text: 'lost' })
  await records.delete('a')
  expect(await records.get('a')).toBeUndefined()
})

it('goes on after the browser has closed its database', async () => {
  const records = createCachedRecords<{ text: string }>(options())
  const used = vi.spyOn(IDBDatabase.prototype, 'transaction')
  await records.put('a', { text: 'before' })
  // The connection is hidden inside the records, but the spy keeps the `this` of each
  // `transaction` call.
  const [database] = used.mock.contexts as IDBDatabase[]
  database?.close()
  // A `close()` by script fires no event, so the one that a browser sends is dispatched by hand.
  database?.dispatchEvent(new Event('close'))
  await records.put('b', { text: 'after' })
  expect(await records.get('b')).toMatchObject({ text: 'after' })
})

it('saves nothing of a record that cannot be copied', async () => {
  const records = createCachedRecords<{ text: unknown }>(options())
  await records.put('a', { text: 'kept' })
  // IndexedDB can't clone a function, so this `put` throws before it replaces anything.
  await records.put('a', { text: () => 'a function' })
  expect(await records.get('a')).toMatchObject({ text: 'kept' })
})
