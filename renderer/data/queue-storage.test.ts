import { expect, it, vi } from 'vitest'
import { browserOutboxStorage } from './queue-storage.ts'

type Entry = { owner: string; id: string; text: string; file?: Blob }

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
  await storage.update(key, { text: 'late' })
  expect(await storage.read(key)).toBeUndefined()
})

it.each([
  [
    'fails',
    () => {
      const request = { error: new Error('Disk is full') } as unknown as IDBOpenDBRequest
      queueMicrotask(() => request.onerror?.(new Event('error')))
      return request
    },
  ],
  [
    'is refused',
    () => {
      throw new Error('Disk is full')
    },
  ],
])('opens the database again after an opening that %s', async (_, fail) => {
  const storage = browserOutboxStorage<Entry>(freshName())
  const open = vi.spyOn(indexedDB, 'open').mockImplementationOnce(fail)
  await expect(storage.load('ada')).rejects.toThrow('Disk is full')
  expect(await storage.load('ada')).toEqual([])
  open.mockRestore()
})
