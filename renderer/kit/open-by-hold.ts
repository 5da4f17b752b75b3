import type { PointerEvent } from 'react'
import type { MenuAnchor } from './context-menu.tsx'

const holdTime = 500
/** In pixels: a finger never rests quite still. */
const tolerance = 10
/** Until the browser has made a click of a lifted finger. */
const clickDelay = 400

/**
 * Opens the menu of what a finger rests on. Most browsers tell of that by themselves, as of a right click; Safari on an
 * iPad doesn't.
 */
export function openByHold(press: PointerEvent<HTMLElement>, open: (anchor: MenuAnchor) => void) {
  if (press.pointerType !== 'touch') return
  const { clientX: x, clientY: y, currentTarget: opener } = press
  const holding = new AbortController()
  const end = () => holding.abort()
  const listening = { capture: true, signal: holding.signal }
  let isOpen = false
  const timer = setTimeout(() => {
    isOpen = true
    open({ x, y, opener })
  }, holdTime)
  holding.signal.addEventListener('abort', () => clearTimeout(timer))

  for (const type of ['contextmenu', 'pointercancel', 'pointerdown', 'keydown'])
    addEventListener(type, end, listening)
  addEventListener('pointerup', () => (isOpen ? setTimeout(end, clickDelay) : end()), listening)
  addEventListener(
    'pointermove',
    ({ clientX, clientY }) => Math.hypot(clientX - x, clientY - y) > tolerance && !isOpen && end(),
    listening,
  )
  // The lift of the finger that opened the menu is no press, and takes no focus from it.
  for (const type of ['mousedown', 'click'])
    addEventListener(
      type,
      (event) => {
        event.preventDefault()
        event.stopPropagation()
      },
      listening,
    )
}
