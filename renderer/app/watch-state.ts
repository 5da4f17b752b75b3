import type { AppState, AppStore } from './state.ts'

/** Calls `act` at once and whenever one of the selected values changes; the next call ends what it returned. */
export function watchState(
  store: AppStore,
  select: (state: AppState) => readonly unknown[],
  act: () => unknown,
) {
  let values = select(store.getState())
  let end = act()
  const unsubscribe = store.subscribe((state) => {
    const next = select(state)
    if (next.every((value, index) => Object.is(value, values[index]))) return
    values = next
    if (typeof end === 'function') end()
    end = act()
  })
  return () => {
    unsubscribe()
    if (typeof end === 'function') end()
  }
}
