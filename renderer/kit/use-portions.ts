import { startTransition, useDeferredValue, useEffect, useMemo, useState } from 'react'

/**
 * The rows of a long list that are to be drawn: the first ones at once, then all others in portions, each small enough
 * that the page answers its user in between. Tells also whether these are all.
 */
export function usePortions<Row>(rows: readonly Row[], first: number) {
  const [count, setCount] = useState(first)
  // Once all are there, other rows are drawn behind those on screen, too.
  const latest = useDeferredValue(rows)
  const isWhole = count >= latest.length
  useEffect(() => {
    if (!isWhole) startTransition(() => setCount(count + portion))
  }, [count, isWhole])
  const shown = useMemo(() => (isWhole ? latest : latest.slice(0, count)), [latest, count, isWhole])
  return [shown, isWhole] as const
}

const portion = 300
