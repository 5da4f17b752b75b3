/*
 * Listens on the document for pointer presses while enabled, and calls back for those that land
 * outside the given element.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react'

/** Tells of presses outside an element for as long as `enabled`. */
export function useOutsidePress(inside: RefObject<Element | null>, enabled: boolean, onPress: () => void) {
  const press = useEffectEvent((event: PointerEvent) => {
    if (event.target instanceof Node && !inside.current?.contains(event.target)) onPress()
  })
  useEffect(() => {
    if (!enabled) return
    const listener = (event: PointerEvent) => press(event)
    // Capturing at the document hears a press even when a handler further down stops it.
    document.addEventListener('pointerdown', listener, { capture: true })
    return () => document.removeEventListener('pointerdown', listener, { capture: true })
  }, [enabled])
}
