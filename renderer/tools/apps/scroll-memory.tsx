import { createContext, type ReactNode, use, useLayoutEffect, useRef, useState } from 'react'

const positions = createContext(new Map<string, number>())

/** Keeps where its views were scrolled to, for as long as it is on screen. */
export function ScrollMemory({ children }: { children: ReactNode }) {
  const [known] = useState(() => new Map<string, number>())
  return <positions.Provider value={known}>{children}</positions.Provider>
}

/** For the element that scrolls: a view that is returned to stands where it was left, a new one at its top. */
export function useScrollMemory(view: string) {
  const known = use(positions)
  const ref = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (ref.current) ref.current.scrollTop = known.get(view) ?? 0
  }, [known, view])
  return {
    ref,
    onScroll: () => {
      if (ref.current) known.set(view, ref.current.scrollTop)
    },
  }
}
