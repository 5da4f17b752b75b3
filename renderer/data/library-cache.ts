import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { createCachedRecords } from './cached-records.ts'
import { apiBase } from './client.ts'
import {
  cachedLibraries,
  createLibraryCache,
  type LibrarySnapshot,
} from './library-cache/create-library-cache.ts'

export type { LibrarySnapshot } from './library-cache/create-library-cache.ts'
export { removeListItem, restoreListItem } from './library-cache/list-items.ts'

const cache = createLibraryCache({
  records: createCachedRecords<{ data: unknown }>({
    database: 'bots-library-cache',
    store: 'libraries',
    limit: cachedLibraries,
  }),
})

export const {
  refresh: refreshLibrary,
  update: updateLibrary,
  removeItem: removeLibraryItem,
  clearOwner: clearLibraryOwner,
} = cache

const idle: LibrarySnapshot<never> = { error: '', loading: false }

/** Where the cache keeps one of an owner's resources: "meetings", "people", `meeting:${id}`, … */
export function libraryKey(owner: string, resource: string) {
  return `${apiBase()}:${owner}:${resource}`
}

/**
 * The last known value of `key`, kept up to date by `load`, which all views of the key share. Without a key nothing
 * is read. With `cacheFirst`, `load` runs only while no value is known.
 */
export function useLibraryResource<Data>(
  key: string | null | undefined,
  load: () => Promise<Data>,
  cacheFirst = false,
) {
  // One for each key: a load that is repeated for an earlier key must not read what belongs to this one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the effect below keeps the function current.
  const latest = useMemo(() => ({ load }), [key])
  useEffect(() => {
    latest.load = load
  })
  const clearings = cache.clearings()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a cleared cache is a reason to open the key again.
  const open = useCallback(
    (changed: () => void) =>
      key ? cache.open(key, { load: () => latest.load(), cacheFirst, changed }) : () => {},
    [key, latest, cacheFirst, clearings],
  )
  const snapshot = useSyncExternalStore(open, () => (key ? cache.peek(key) : idle))
  const refresh = useCallback(
    async () => (key ? cache.refresh(key, () => latest.load()) : undefined),
    [key, latest],
  )
  return { ...(snapshot as LibrarySnapshot<Data>), refresh }
}
