import { type RefObject, useEffect, useEffectEvent } from 'react'

type Places = readonly RefObject<Element | null>[]

/** Tells of presses beside all of these places, or of the focus going there, for as long as `enabled`. */
export function useOutsidePress(places: Places, onPress: () => void, enabled = true) {
  useOutsideEvents(press, places, onPress, enabled)
}

/**
 * Tells, besides, of whatever else parts a floating panel from what it belongs to: scrolling, another window size. With
 * an `anchor` only what scrolls that counts, not a conversation beside it, in which an answer is being written.
 */
export function useOutsideChange(places: Places, onChange: () => void, anchor?: RefObject<Element | null>) {
  const tell = ({ type, target }: Event) => {
    const isElsewhere =
      anchor && type === 'scroll' && target instanceof Node && !target.contains(anchor.current)
    if (!isElsewhere) onChange()
  }
  useOutsideEvents(change, places, tell, true)
}

const press = ['pointerdown', 'focusin']
const change = [...press, 'scroll', 'resize']

function useOutsideEvents(types: string[], places: Places, tell: (event: Event) => void, enabled: boolean) {
  const judge = useEffectEvent((event: Event) => {
    const { target } = event
    const isInside = places.some(({ current }) => target instanceof Node && current?.contains(target))
    if (!isInside) tell(event)
  })
  useEffect(() => {
    if (!enabled) return
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    for (const type of types) addEventListener(type, (event) => judge(event), options)
    return () => listening.abort()
  }, [types, enabled])
}
