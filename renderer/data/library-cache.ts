import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { createCachedRecords } from './cached-records.ts'
import {
  cachedLibraries,
  createLibraryCache,
  type LibrarySnapshot,
} from './library-cache/create-library-cache.ts'

export type { LibrarySnapshot } from './library-cache/create-library-cache.ts'
export { removeListItem, restoreListItem } from './library-cache/list-items.ts'

/** Something that the service has for the user, and under which key this device keeps it. */
export type LibraryResource<Data> = { readonly key: string; readonly load: () => Promise<Data> }

const cache = createLibraryCache({
  records: createCachedRecords<{ data: unknown }>({
    database: 'bots-library-cache',
    store: 'libraries',
    limit: cachedLibraries,
  }),
})

export const { clearOwner: clearLibraryOwner } = cache

export function refreshLibrary<Data>({ key, load }: LibraryResource<Data>) {
  return cache.refresh(key, load)
}

/** What is known of a resource, without asking for more. */
export const peekLibrary = <Data>({ key }: LibraryResource<Data>) => cache.peek(key).data as Data | undefined

/** Changes what is known of a resource at once. Nothing happens when nothing is. */
export function updateLibrary<Data>({ key }: LibraryResource<Data>, update: (data: Data) => Data) {
  cache.update(key, update)
}

/** Keeps what the page itself has made of the service's answers. */
export const keepLibrary = <Data>({ key }: LibraryResource<Data>, data: Data) => cache.keep(key, data)

/** Leaves an item out of a list, also while the service still lists it. */
export function removeLibraryItem<Data>({ key }: LibraryResource<Data>, id: string) {
  return cache.removeItem(key, id)
}

const idle: LibrarySnapshot<never> = { error: '', loading: false }

/**
 * What is known of a resource, kept up to date for all views of it. Without one nothing is read. With `cacheFirst`, the
 * service is asked only while nothing is known.
 */
export function useLibraryResource<Data>(
  resource: LibraryResource<Data> | null | undefined,
  cacheFirst = false,
) {
  const key = resource?.key
  const load = resource?.load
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
      key ? cache.open(key, { load: async () => latest.load?.(), cacheFirst, changed }) : () => {},
    [key, latest, cacheFirst, clearings],
  )
  const snapshot = useSyncExternalStore(open, () => (key ? cache.peek(key) : idle))
  const refresh = useCallback(
    async () => (key ? cache.refresh(key, async () => latest.load?.()) : undefined),
    [key, latest],
  )
  return { ...(snapshot as LibrarySnapshot<Data>), refresh }
}

/** The same for any number of resources, in their order; what is remembered of them is enough. */
export function useLibraryResources<Data>(resources: readonly LibraryResource<Data>[]) {
  const keys = resources.map(({ key }) => key).join(' ')
  const clearings = cache.clearings()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys tell whether others are meant.
  const view = useMemo(() => {
    let last: LibrarySnapshot<Data>[] = []
    return {
      open(changed: () => void) {
        const endings = resources.map(({ key, load }) => cache.open(key, { load, cacheFirst: true, changed }))
        return () => {
          for (const end of endings) end()
        }
      },
      read() {
        const next = resources.map(({ key }) => cache.peek(key) as LibrarySnapshot<Data>)
        if (next.length !== last.length || next.some((snapshot, index) => snapshot !== last[index]))
          last = next
        return last
      },
    }
  }, [keys, clearings])
  return useSyncExternalStore(view.open, view.read)
}
