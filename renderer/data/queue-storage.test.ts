/*
 * Checks the queue's storage against the browser's real IndexedDB, and its retreat into memory
 * when the device refuses. Opening a second storage under the same name shows what is truly on the
 * device, because each has its own memory. Failures are staged by replacing methods of IndexedDB,
 * and restoring these lets a test see whether entries find their way back. The storages' listeners
 * for leaving the page outlast each test, so a test should leave no entry in memory.
 */
import { expect, it, vi } from 'vitest'
import { browserOutboxStorage } from './queue-storage.ts'

type Entry = { owner: string; id: string; text: string; file?: Blob }

/**
 * A database of its own for each test, so that none finds another's entries.
 */
const freshName = () => `queue-${crypto.randomUUID()}`

it('keeps the entries of each owner and each queue apart, files included', async () => {
  const name = freshName()
  const storage = browserOutboxStorage<Entry>(name)
  await storage.put({ owner: 'ada', id: '1', text: 'first', file: new Blob(['photo']) })
  await storage.put({ owner: 'ada-2', id: '1', text: 'other' })

  const afterReload = browserOutboxStorage<Entry>(name)
  const [entry, ...others] = await afterReload.load('ada')
  expect(others).toEqual([])
  expect(await entry?.file?.text()).toBe('photo')
  // Owners are compared whole: neither does "ad" find the entries of "ada", nor does "ada" find
  // those of "ada-2".
  expect(await afterReload.load('ad')).toEqual([])
  expect(await browserOutboxStorage<Entry>(freshName()).load('ada')).toEqual([])

  await afterReload.remove({ owner: 'ada', id: '1' })
  expect(await storage.load('ada')).toEqual([])
  expect(await storage.load('ada-2')).toHaveLength(1)
})

it('updates what is stored and brings nothing back that was removed', async () => {
  const storage = browserOutboxStorage<Entry>(freshName())
  const key = { owner: 'ada', id: '1' }
  await storage.put({ ...key, text: 'draft' })
  await storage.update(key, { text: 'final' })
  expect(await storage.read(key)).toEqual({ ...key, text: 'final' })
  await storage.remove(key)
  // The device answers and has no such entry, so the update ends there without writing.
  await storage.update(key, { text: 'late' })
  expect(await storage.read(key)).toBeUndefined()
})

it('opens the database again after an opening that failed', async () => {
  const name = freshName()
  const { openDB, deleteDB } = await import('idb')
  // One of a newer version of the app, which this one can't read.
  ;(await openDB(name, 2)).close()
  const storage = browserOutboxStorage<Entry>(name)
  // A version error isn't among the tolerated ones, so it reaches the caller instead of turning
  // into a queue in memory.
  await expect(storage.load('ada')).rejects.toThrow('version')
  await deleteDB(name)
  expect(await storage.load('ada')).toEqual([])
})

it('lasts as long as the page where the site may keep nothing', async () => {
  // Refuses as browsers do where a site may keep nothing. The storage asks again for each
  // operation, so the refusal has to last for the whole test.
  const refused = vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Denied', 'SecurityError')
  })
  const storage = browserOutboxStorage<Entry>(freshName())
  const key = { owner: 'ada', id: '1' }
  await storage.put({ ...key, text: 'draft' })
  // The entry is held in memory, so this skips the device at first, then removes the entry and
  // puts the new version.
  await storage.update(key, { text: 'final' })
  expect(await storage.load('ada')).toEqual([{ ...key, text: 'final' }])
  await storage.remove(key)
  expect(await storage.read(key)).toBeUndefined()
  refused.mockRestore()
})

it('goes on in memory while the database doesn’t open, and takes to it when it does', async () => {
  const name = freshName()
  const open = indexedDB.open.bind(indexedDB)
  const opened = Promise.withResolvers<void>()
  // The database really opens, but word of its success is held back until the test lets it
  // through. Other events pass at once.
  const slow = vi.spyOn(indexedDB, 'open').mockImplementation((...given) => {
    const request = open(...given)
    const listen = request.addEventListener.bind(request)
    request.addEventListener = (type: string, listener: EventListener) =>
      listen(
        type,
        (event) => void (type === 'success' ? opened.promise.then(() => listener(event)) : listener(event)),
      )
    return request
  })
  // Just these two are replaced, so that the database's own events go on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const storage = browserOutboxStorage<Entry>(name)
  const key = { owner: 'ada', id: '1' }
  const putting = storage.put({ ...key, text: 'draft' })
  // The put has to give up on the database within these ten seconds and keep the draft in memory.
  await vi.advanceTimersByTimeAsync(10_000)
  await putting
  vi.useRealTimers()
  expect(await storage.load('ada')).toHaveLength(1)
  slow.mockRestore()

  opened.resolve()
  // The draft has not moved by itself: the device has the database, but no entry. The update below
  // is what takes it there.
  await expect.poll(() => browserOutboxStorage<Entry>(name).load('ada')).toEqual([])
  await storage.update(key, { text: 'final' })
  expect(await browserOutboxStorage<Entry>(name).load('ada')).toMatchObject([{ text: 'final' }])
})

it('goes on in memory while the device is full, and returns to it when there is room', async () => {
  const name = freshName()
  const storage = browserOutboxStorage<Entry>(name)
  const onDevice = () => browserOutboxStorage<Entry>(name).load('ada')
  const [first, second] = [
    { owner: 'ada', id: '1' },
    { owner: 'ada', id: '2' },
  ]
  // An event that a listener has cancelled makes dispatchEvent return false, so true means that
  // the browser would ask.
  const isLeavingAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  // Not awaited yet: the entry counts as arriving from the moment of the call.
  const putting = storage.put({ ...first, text: 'draft' })
  expect(isLeavingAsked(), 'while it is being written').toBe(true)
  await putting
  expect(isLeavingAsked()).toBe(false)
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  await storage.put({ ...second, text: 'draft' })
  // The device still has the draft, but no room for the change. The update reads the draft,
  // removes it there and keeps the final version in memory.
  await storage.update(first, { text: 'final' })
  expect(await storage.read(first)).toMatchObject({ text: 'final' })
  expect((await storage.load('ada')).map(({ id }) => id).sort()).toEqual(['1', '2'])
  expect(isLeavingAsked(), 'nobody loses them unasked').toBe(true)

  full.mockRestore()
  // Each update tries the device again, and an entry that arrives there leaves the memory.
  for (const key of [first, second]) await storage.update(key, { text: 'final' })
  expect(await onDevice()).toMatchObject([{ text: 'final' }, { text: 'final' }])
  await storage.remove(first)
  expect((await storage.load('ada')).map(({ id }) => id)).toEqual(['2'])
})

it('goes on in memory with a file that the device refuses', async () => {
  const storage = browserOutboxStorage<Entry>(freshName())
  const key = { owner: 'ada', id: '1' }
  await storage.put({ ...key, text: 'draft' })
  // Only the request tells why; the transaction is just aborted.
  const refused = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
  ) {
    // The draft already has this key, so adding it again fails and aborts the transaction, as a
    // refused file would.
    const taken = this.add(key)
    return Object.defineProperty(taken, 'error', { value: new DOMException('', 'UnknownError') })
  })
  await storage.put({ ...key, text: 'final', file: new Blob(['photo']) })
  // Comes from memory, which is asked before the device, where the draft without a file still
  // lies.
  expect(await (await storage.read(key))?.file?.text()).toBe('photo')
  refused.mockRestore()
})
