import type { StoreApi } from 'zustand/vanilla'

type Watched = Pick<StoreApi<unknown>, 'subscribe'>

/**
 * Calls `act` at once and whenever one of the selected values changes; the next call ends what it returned. Ends with
 * the signal.
 */
export function watch(
  stores: readonly Watched[],
  signal: AbortSignal,
  select: () => readonly unknown[],
  act: () => unknown,
) {
  let values = select()
  let end = act()
  const finish = () => {
    if (typeof end === 'function') end()
    end = undefined
  }
  const look = () => {
    const next = select()
    if (next.every((value, index) => Object.is(value, values[index]))) return
    values = next
    finish()
    end = act()
  }
  endWith(signal, ...stores.map((store) => store.subscribe(look)), finish)
}

/** Calls the endings once the signal says so. */
export function endWith(signal: AbortSignal, ...endings: (() => void)[]) {
  const end = () => {
    for (const ending of endings) ending()
  }
  if (signal.aborted) end()
  else signal.addEventListener('abort', end, { once: true })
}
