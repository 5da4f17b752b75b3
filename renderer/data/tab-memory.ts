/** One value that outlives the page, as long as its storage does. Each tab of a browser has a `sessionStorage` of its own. */
export function tabMemory<Value>(name: string, storage: () => Storage = () => sessionStorage) {
  function use<Found>(act: (storage: Storage) => Found) {
    try {
      return act(storage())
    } catch {
      // Blocked or full: it lasts as long as the page.
    }
  }
  return {
    read: () => use((storage) => JSON.parse(storage.getItem(name) ?? 'null') as Value | null) ?? undefined,
    write: (value: Value) => use((storage) => storage.setItem(name, JSON.stringify(value))),
    forget: () => use((storage) => storage.removeItem(name)),
  }
}
