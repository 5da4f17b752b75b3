import { useRef } from 'react'

/** The id that a form's input is sent with. A repeat after a failure keeps it, and so counts only once. */
export function useRequestId() {
  const last = useRef<{ input: string; id: string } | null>(null)
  return {
    idFor(input: string) {
      if (last.current?.input !== input) last.current = { input, id: crypto.randomUUID() }
      return last.current.id
    },
    forget() {
      last.current = null
    },
  }
}
