import { type RefObject, useLayoutEffect } from 'react'

/** Keeps a page as high as what an on-screen keyboard leaves of the window, and marks it while one is open. */
export function useVisibleHeight(page: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const viewport = window.visualViewport
    function measure() {
      const height = viewport?.height ?? window.innerHeight
      page.current?.style.setProperty('--auth-height', `${height}px`)
      page.current?.setAttribute('data-keyboard', String(window.innerHeight - height > 120))
    }
    measure()
    viewport?.addEventListener('resize', measure)
    return () => viewport?.removeEventListener('resize', measure)
  }, [page])
}
