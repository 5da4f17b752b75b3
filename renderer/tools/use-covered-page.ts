import { useLayoutEffect } from 'react'

/** Puts the page out of reach for as long as the component is there: it covers all of it. */
export function useCoveredPage() {
  useLayoutEffect(() => {
    const page = document.getElementById('root')
    if (!page) return
    page.inert = true
    return () => {
      page.inert = false
    }
  }, [])
}
