import { useLayoutEffect, useReducer, useRef } from 'react'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'

type Kept<Value> = { value: Value; place: string }

/**
 * Keeps what was taken off the screen for `time` milliseconds more, so that it can leave instead of vanishing. In
 * another `place`, or when nothing is to move, it is gone at once.
 */
export function useLastShown<Value>(value: Value | null | undefined, time: number, place = '') {
  const last = useRef<Kept<Value> | null>(null)
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const isShown = value !== null && value !== undefined

  useLayoutEffect(() => {
    if (isShown) last.current = { value, place }
    else if (last.current?.place !== place) last.current = null
    if (isShown || !last.current) return
    const timer = setTimeout(() => {
      last.current = null
      redraw()
    }, time)
    return () => clearTimeout(timer)
  }, [isShown, value, place, time])

  if (isShown) return { shown: value, isLeaving: false }
  const kept = last.current?.place === place && !reducedMotion.matches ? last.current.value : null
  return { shown: kept, isLeaving: kept !== null }
}
