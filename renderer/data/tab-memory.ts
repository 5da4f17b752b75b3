/**
 * One value that outlives the page, for as long as its tab is open. What `outlivesTab` is for the desktop app, which has
 * one window and starts anew for an update.
 */
export function tabMemory<Value>(name: string, outlivesTab = false) {
  function use<Found>(act: (storage: Storage) => Found) {
    try {
      return act(outlivesTab ? localStorage : sessionStorage)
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
