/** One value that outlives the page, for as long as its tab is open. */
export const tabMemory = <Value>(name: string) => memory<Value>(name, () => sessionStorage)

/** One value that this device keeps, for all tabs, until it is forgotten. */
export const deviceMemory = <Value>(name: string) => memory<Value>(name, () => localStorage)

/** What this device keeps under names that begin like this. */
export const namesOnDevice = (beginning: string) =>
  attempt(() => Object.keys(localStorage).filter((name) => name.startsWith(beginning))) ?? []

function attempt<Found>(act: () => Found) {
  try {
    return act()
  } catch {
    // Blocked or full: nothing is kept, and the page goes on with what it has.
  }
}

function memory<Value>(name: string, storage: () => Storage) {
  return {
    read: () => attempt(() => JSON.parse(storage().getItem(name) ?? 'null') as Value | null) ?? undefined,
    write: (value: Value) => attempt(() => storage().setItem(name, JSON.stringify(value))),
    forget: () => attempt(() => storage().removeItem(name)),
  }
}
