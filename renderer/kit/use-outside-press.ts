import { type RefObject, useEffect, useEffectEvent } from 'react'

type Places = readonly RefObject<Element | null>[]

/** Tells of presses beside all of these places, or of the focus going there, for as long as `enabled`. */
export function useOutsidePress(places: Places, onPress: () => void, enabled = true) {
  useOutsideEvents(press, places, onPress, enabled)
}

/** Tells, besides, of whatever else parts a floating panel from what it belongs to: scrolling, another window size. */
export function useOutsideChange(places: Places, onChange: () => void) {
  useOutsideEvents(change, places, onChange, true)
}

const press = ['pointerdown', 'focusin']
const change = [...press, 'scroll', 'resize']

function useOutsideEvents(types: string[], places: Places, tell: () => void, enabled: boolean) {
  const judge = useEffectEvent(({ target }: Event) => {
    const isInside = places.some(({ current }) => target instanceof Node && current?.contains(target))
    if (!isInside) tell()
  })
  useEffect(() => {
    if (!enabled) return
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    for (const type of types) addEventListener(type, (event) => judge(event), options)
    return () => listening.abort()
  }, [types, enabled])
}
