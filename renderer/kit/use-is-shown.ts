import { useEffect, useRef } from 'react'

/** Whether the component is still on the page, for what it hears later: `if (isShown.current) …`. */
export function useIsShown() {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}
