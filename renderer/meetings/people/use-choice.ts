import { useLayoutEffect, useRef } from 'react'

export type Choice = ReturnType<typeof useChoice>

/**
 * Lets a deletion that takes its time know whether somebody else was chosen meanwhile, here or from elsewhere: then the
 * choice isn't its to undo. Lives with the control, because the sheet where it began may be gone.
 */
export function useChoice(value: string) {
  const changes = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new value counts.
  useLayoutEffect(() => {
    changes.current += 1
  }, [value])
  const choice = useRef({
    made: () => {
      changes.current += 1
    },
    /** Tells later whether the choice is still the present one. */
    watch() {
      const known = changes.current
      return () => changes.current === known
    },
  })
  return choice.current
}
