import { type RefObject, useEffect, useEffectEvent } from 'react'

type Places = readonly RefObject<Element | null>[]

/** Tells of presses beside all of these places for as long as `enabled`. */
export function useOutsidePress(places: Places, onPress: () => void, enabled = true) {
  useOutsideEvents(press, places, onPress, enabled)
}

/** Tells of whatever parts a floating panel from what it belongs to: a press beside it, scrolling, another window size. */
export function useOutsideChange(places: Places, onChange: () => void) {
  useOutsideEvents(change, places, onChange, true)
}

const press = ['pointerdown']
const change = ['pointerdown', 'scroll', 'resize']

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
