/*
 * Runs the cache on records made by `createCachedRecords`, with a service whose answers the tests
 * give by hand. Each call of `load` leaves a promise in `asked`, and `answer` settles the oldest,
 * so a test decides what comes between question and answer: an edit, another refresh, a cleared
 * owner. A second `setUp` with the same database name acts as the next start: its memory is empty,
 * but the stored records are there.
 */
import { expect, it, vi } from 'vitest'
import { createCachedRecords } from '../cached-records.ts'
import { createLibraryCache } from './create-library-cache.ts'

type Row = { id: string }

const rows = (ids: string): Row[] => [...ids].map((id) => ({ id }))

function setUp(database = crypto.randomUUID()) {
  const records = createCachedRecords<{ data: unknown }>({ database, store: 'libraries', limit: 100 })
  const cache = createLibraryCache({ records })
  /** Requests that the service hasn't answered. */
  const asked: PromiseWithResolvers<unknown>[] = []
  const load = vi.fn(() => {
    const answer = Promise.withResolvers<unknown>()
    asked.push(answer)
    return answer.promise
  })
  const open = (key: string, cacheFirst = false) => cache.open(key, { load, cacheFirst, changed() {} })
  const stored = async (key: string) => (await records.get(key))?.data

  /** Waits until all that was begun has asked the service, or is stored. */
  const settle = () => records.get('')

  /** Answers the oldest open request. */
  async function answer(value: unknown) {
    // A load may begin only after a read from the device or an earlier load. Taken too early,
    // `asked` would be empty and the value lost without an error.
    await settle()
    const request = asked.shift()
    if (value instanceof Error) request?.reject(value)
    else request?.resolve(value)
    await settle()
  }
  return { ...cache, database, load, open, answer, settle, stored }
}

it('asks once for all views of a key, and shows the last known value first on the next start', async () => {
  const first = setUp()
  first.open('a')
  first.open('a')
  expect(first.peek('a')).toEqual({ error: '', loading: true })
  await first.answer(rows('xy'))
  expect(first.load).toHaveBeenCalledOnce()
  expect(first.peek('a')).toEqual({ data: rows('xy'), error: '', loading: false })

  const next = setUp(first.database)
  next.open('a')
  await expect.poll(() => next.peek('a')).toEqual({ data: rows('xy'), error: '', loading: false })
  expect(next.load).toHaveBeenCalledOnce()
  await next.answer(rows('z'))
  expect(next.peek('a').data).toEqual(rows('z'))

  // With `cacheFirst`, 'a' is found on the device and isn't asked for. Only 'b' asks, so the one
  // answer below is for it.
  const content = setUp(first.database)
  content.open('a', true)
  content.open('b', true)
  await expect.poll(() => content.peek('a').data).toEqual(rows('z'))
  await expect.poll(() => content.load).toHaveBeenCalledOnce()
  await content.answer(rows('b'))
  expect(content.peek('b').data).toEqual(rows('b'))
})

it('never shows a stored value over a newer one', async () => {
  const { database, open, answer, stored } = setUp()
  open('a')
  await answer(rows('old'))
  expect(await stored('a')).toEqual(rows('old'))

  const records = createCachedRecords<{ data: unknown }>({ database, store: 'libraries', limit: 100 })
  const record = await records.get('a')
  // Holds back the read from the device until the load has answered. That answer raises the
  // entry's version from 0 to 1, so the stored rows that come after it are dropped.
  const late = Promise.withResolvers<typeof record>()
  const cache = createLibraryCache({ records: { ...records, get: () => late.promise } })
  cache.open('a', { load: async () => rows('new'), cacheFirst: false, changed() {} })
  await expect.poll(() => cache.peek('a').data).toEqual(rows('new'))
  late.resolve(record)
  await late.promise
  expect(cache.peek('a').data).toEqual(rows('new'))
})

it('keeps what it has when a load fails, and tells why', async () => {
  const { open, answer, peek, refresh, load } = setUp()
  open('a')
  await answer(new Error('offline'))
  expect(peek('a')).toEqual({ error: 'offline', loading: false })
  void refresh('a', load)
  await answer(rows('x'))
  void refresh('a', load)
  await answer(new Error('offline'))
  expect(peek('a')).toEqual({ data: rows('x'), error: 'offline', loading: false })
})

it('drops answers that are older than an edit or a refresh', async () => {
  const { open, answer, peek, refresh, update, load, settle, stored } = setUp()
  open('a')
  // Nothing is loaded yet, so the edit isn't applied, but it raises the version. That makes 'old'
  // outdated, and as the entry is still empty, the cache asks a second time by itself.
  update<Row[]>('a', (data) => [...data, { id: 'too early' }])
  await answer(rows('old'))
  expect(peek('a').data).toBeUndefined()
  await answer(rows('x'))
  expect(peek('a').data).toEqual(rows('x'))

  const refreshed = refresh('a', load)
  // The refresh must have asked before the edit is made. Otherwise its answer would count as newer
  // than the edit, and 'y' would vanish.
  await settle()
  update<Row[]>('a', (data) => [...data, { id: 'y' }])
  await answer(rows('x'))
  await refreshed
  expect(peek('a').data).toEqual(rows('xy'))
  expect(await stored('a')).toEqual(rows('xy'))

  const early = refresh('a', load)
  await settle()
  // Makes the answer to `early` outdated, waits for it and then asks anew. The five loads are the
  // first one, its repeat, the refresh above and these two.
  const late = refresh('a', load)
  await answer(rows('xy'))
  await answer(rows('xyz'))
  await Promise.all([early, late])
  expect(load).toHaveBeenCalledTimes(5)
  expect(peek('a').data).toEqual(rows('xyz'))
})

it('forgets the stored value that an edit could not be applied to', async () => {
  const first = setUp()
  first.open('a')
  await first.answer(rows('x'))
  const next = setUp(first.database)
  next.update<Row[]>('a', () => [])
  expect(await next.stored('a')).toBeUndefined()
})

it('hides a removed row from later answers until the removal is settled', async () => {
  const { open, answer, peek, refresh, removeItem, load } = setUp()
  open('a')
  await answer(rows('xyz'))
  const undo = removeItem('a', 'y')
  expect(peek('a').data).toEqual(rows('xz'))
  void refresh('a', load)
  await answer(rows('wxyz'))
  expect(peek('a').data).toEqual(rows('wxz'))
  // Puts 'y' before 'z', the row that followed it at the removal, so the 'w' that came meanwhile
  // stays first.
  undo()
  expect(peek('a').data).toEqual(rows('wxyz'))

  // A commit ends the hiding at once, so a later answer that lists 'x' shows it again.
  removeItem('a', 'x').commit()
  expect(peek('a').data).toEqual(rows('wyz'))
  void refresh('a', load)
  await answer(rows('x'))
  expect(peek('a').data).toEqual(rows('x'))
})

it('forgets an owner, with what is still on its way for them', async () => {
  const { open, answer, peek, clearOwner, load, stored } = setUp()
  for (const key of ['api:ada:1', 'api:ben:1', 'api:ada:2']) open(key)
  await answer(rows('x'))
  await answer(rows('y'))
  await clearOwner('api:ada:')
  // This answers 'api:ada:2', whose entry is gone: the rows are neither shown nor stored, and
  // nothing is asked again.
  await answer(rows('z'))
  expect(load).toHaveBeenCalledTimes(3)
  const keys = ['api:ada:1', 'api:ben:1', 'api:ada:2']
  expect(keys.map((key) => peek(key).data)).toEqual([undefined, rows('y'), undefined])
  expect(await Promise.all(keys.map(stored))).toEqual([undefined, rows('y'), undefined])
})

it('holds a hundred values in memory, and all that are on screen', async () => {
  const { open, answer, peek } = setUp()
  for (let count = 0; count < 102; count += 1) {
    const close = open(`${count}`)
    await answer(rows('x'))
    // Only '0' keeps its view. The 101st key pushes out '1', the oldest without a view, and the
    // 102nd pushes out '2', so '3' stays.
    if (count > 0) close()
  }
  expect(['0', '1', '2', '3', '101'].map((key) => Boolean(peek(key).data))).toEqual([
    true,
    false,
    false,
    true,
    true,
  ])
})

it('keeps on the device what is still read while a hundred others come', async () => {
  const { open, answer, keep, refresh, load, stored } = setUp()
  open('list')
  await answer(rows('a'))
  // These writes leave the one of 'list' 100 behind, more than the 50 that the cache accepts, so
  // the refresh stores the same rows again.
  for (let count = 0; count < 100; count += 1) keep(`picture:${count}`, count)
  const refreshed = refresh('list', load)
  await answer(rows('a'))
  await refreshed
  expect(await stored('list')).toEqual(rows('a'))
})
