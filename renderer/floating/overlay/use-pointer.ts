import { useEffect, useState } from 'react'

/** The controls stay this long after the pointer has left. */
const linger = 220

/**
 * Tells the window whether the pointer is over something: everywhere else clicks go to what lies below. Returns
 * whether it is over the card, or was a moment ago. A window that appears lets all clicks through, so nothing that was
 * told before it went counts any more.
 */
export function usePointer(tell: (isOver: boolean) => Promise<void>, isShown: boolean) {
  const [isNear, setNear] = useState(false)

  useEffect(() => {
    if (!isShown) return
    let wasOver = false
    let leaving: ReturnType<typeof setTimeout> | undefined
    const at = (target: EventTarget | null, selector: string) =>
      target instanceof Element && target.closest(selector) !== null

    function follow(target: EventTarget | null) {
      const isOver = at(target, '.floating')
      if (isOver !== wasOver) {
        wasOver = isOver
        tell(isOver).catch(() => {})
      }
      if (at(target, '.card')) {
        clearTimeout(leaving)
        leaving = undefined
        setNear(true)
      } else leaving ??= setTimeout(() => setNear(false), linger)
    }
    const move = ({ target }: PointerEvent) => follow(target)
    const leave = () => follow(null)
    document.addEventListener('pointermove', move)
    document.documentElement.addEventListener('pointerleave', leave)
    return () => {
      clearTimeout(leaving)
      document.removeEventListener('pointermove', move)
      document.documentElement.removeEventListener('pointerleave', leave)
      setNear(false)
    }
  }, [tell, isShown])

  return isNear
}
