import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'

/** Puts a view on the page until the test ends. Effects have run when `render` returns. */
export function mount(view: ReactNode) {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  const render = (next: ReactNode) => flushSync(() => root.render(next))
  const unmount = () => {
    flushSync(() => root.unmount())
    place.remove()
  }
  onTestFinished(unmount)
  render(view)
  return { place, render, unmount }
}
