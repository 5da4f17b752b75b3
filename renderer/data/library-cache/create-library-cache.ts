import { messageOf } from '#common/message-of.ts'
import type { createCachedRecords } from '../cached-records.ts'
import { keepUnchanged } from './keep-unchanged.ts'
import { removeListItem, restoreListItem } from './list-items.ts'

export const cachedLibraries = 100

export type LibrarySnapshot<Data> = {
  /** Missing until something was loaded or found on the device. */
  data?: Data
  /** Why the last load failed; the data from before stays. */
  error: string
  /** Nothing is there to show yet. */
  loading: boolean
}

type Load = () => Promise<unknown>

type Entry = {
  snapshot: LibrarySnapshot<unknown>
  /** One listener for each view on screen. */
  views: Set<() => void>
  /** Raised by everything that makes an answer still on its way too old to be shown. */
  version: number
  flight?: Promise<void>
  /** Which of this page's writes to the device its last one was; 0 before the first. */
  write: number
}

type View = {
  load: Load
  /** A remembered value is enough: the service is asked only when there is none. */
  cacheFirst: boolean
  changed: () => void
}

type Options = { records: ReturnType<typeof createCachedRecords<{ data: unknown }>> }

const notLoaded: LibrarySnapshot<never> = { error: '', loading: true }

/** What the service last said, by key: on screen at once, while a newer answer is fetched behind it. */
export function createLibraryCache({ records }: Options) {
  /** The entry made first comes first. */
  const entries = new Map<string, Entry>()
  /** Rows that the user removed while the service may still list them, by cache key. */
  const pendingRemovals = new Map<string, Set<string>>()
  let clearings = 0
  let writes = 0

  function entryOf(key: string) {
    const known = entries.get(key)
    if (known) return known
    const entry: Entry = { snapshot: notLoaded, views: new Set(), version: 0, write: 0 }
    entries.set(key, entry)
    for (const [oldKey, { views, flight }] of entries) {
      if (entries.size <= cachedLibraries) break
      if (oldKey !== key && !views.size && !flight) entries.delete(oldKey)
    }
    return entry
  }

  function publish(entry: Entry, snapshot: LibrarySnapshot<unknown>) {
    entry.snapshot = snapshot
    for (const changed of entry.views) changed()
  }

  /** Shows a value and keeps it for the next start. */
  function accept(key: string, entry: Entry, value: unknown) {
    const { data: known, error, loading } = entry.snapshot
    const data = keepUnchanged(known, withoutPendingRemovals(key, value))
    // Most refreshes bring nothing new: then nobody draws or stores anything.
    if (data !== known || error || loading) publish(entry, { data, error: '', loading: false })
    // The device drops what was written long ago, however often it is read.
    const isFading = !entry.write || writes - entry.write > cachedLibraries / 2
    if (data === known && !isFading) return
    void records.put(key, { data })
    writes += 1
    entry.write = writes
  }

  function withoutPendingRemovals(key: string, data: unknown) {
    return [...(pendingRemovals.get(key) ?? [])].reduce(removeListItem, data)
  }

  /** Tells later whether the entry is still in use and unchanged since this call. */
  function watchVersion(key: string, entry: Entry) {
    const { version } = entry
    return () => entries.get(key) === entry && entry.version === version
  }

  async function showStored(key: string, entry: Entry) {
    const isUnchanged = watchVersion(key, entry)
    const record = await records.get(key)
    if (!record || !isUnchanged() || entry.snapshot.data !== undefined) return
    publish(entry, { ...entry.snapshot, data: withoutPendingRemovals(key, record.data), loading: false })
  }

  /** One load at a time for each key; whoever comes later joins it. */
  function loadOnce(key: string, entry: Entry, load: Load) {
    entry.flight ??= runLoad(key, entry, load)
    return entry.flight
  }

  async function runLoad(key: string, entry: Entry, load: Load) {
    const isUnchanged = watchVersion(key, entry)
    const loading = entry.snapshot.data === undefined
    if (entry.snapshot.error || entry.snapshot.loading !== loading) {
      publish(entry, { ...entry.snapshot, error: '', loading })
    }
    let isOutdated = false
    try {
      const data = await load()
      isOutdated = !isUnchanged()
      if (!isOutdated) {
        entry.version += 1
        accept(key, entry, data)
      }
    } catch (error) {
      isOutdated = !isUnchanged()
      if (!isOutdated) publish(entry, { ...entry.snapshot, error: messageOf(error), loading: false })
    }
    entry.flight = undefined
    const isStillEmpty = entries.get(key) === entry && entry.snapshot.data === undefined
    if (isOutdated && isStillEmpty) void loadOnce(key, entry, load)
  }

  /** Brings a key's value up to date for a view, until the returned function is called. */
  function open(key: string, { load, cacheFirst, changed }: View) {
    const entry = entryOf(key)
    entry.views.add(changed)
    void start()
    return () => void entry.views.delete(changed)

    async function start() {
      const isNew = entry.snapshot.data === undefined && entry.version === 0
      const stored = isNew ? showStored(key, entry) : undefined
      if (cacheFirst) await stored
      if (entries.get(key) !== entry || (cacheFirst && entry.snapshot.data !== undefined)) return
      await loadOnce(key, entry, load)
    }
  }

  /** Loads anew. What is shown afterwards was asked for after this call. */
  async function refresh(key: string, load: Load) {
    const entry = entryOf(key)
    entry.version += 1
    await entry.flight
    if (entries.get(key) === entry) await loadOnce(key, entry, load)
  }

  /** Changes the shown value at once. An answer that is on its way doesn't know the change and is dropped. */
  function update<Data>(key: string, change: (data: Data) => Data) {
    const entry = entryOf(key)
    entry.version += 1
    if (entry.snapshot.data === undefined) void records.delete(key)
    else accept(key, entry, change(entry.snapshot.data as Data))
  }

  /** Takes a value that the page itself has made. */
  function keep(key: string, data: unknown) {
    const entry = entryOf(key)
    entry.version += 1
    accept(key, entry, data)
  }

  /**
   * Takes a row off the screen while the service removes it. Call `commit` once it has, or the returned function
   * to bring the row back.
   */
  function removeItem(key: string, id: string) {
    let before: unknown
    pendingRemovals.set(key, (pendingRemovals.get(key) ?? new Set()).add(id))
    update(key, (data) => {
      before = data
      return removeListItem(data, id)
    })

    function commit() {
      const pending = pendingRemovals.get(key)
      pending?.delete(id)
      if (!pending?.size) pendingRemovals.delete(key)
    }

    function undo() {
      commit()
      update(key, (data) => restoreListItem(data, before, id))
    }

    return Object.assign(undo, { commit })
  }

  /** Forgets all whose key starts with `prefix`. */
  function clearOwner(prefix: string) {
    clearings += 1
    for (const key of entries.keys()) if (key.startsWith(prefix)) entries.delete(key)
    return records.deleteStartingWith(prefix)
  }

  return {
    peek: (key: string) => entries.get(key)?.snapshot ?? notLoaded,
    open,
    refresh,
    update,
    keep,
    removeItem,
    clearOwner,
    /** Views open their key again when this has changed: theirs may have been cleared. */
    clearings: () => clearings,
  }
}
