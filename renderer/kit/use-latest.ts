import { useLayoutEffect, useRef } from 'react'

/** What the component was last drawn with, for whatever is called later: `latest.current`. */
export function useLatest<Value>(value: Value) {
  const latest = useRef(value)
  useLayoutEffect(() => {
    latest.current = value
  })
  return latest
}
