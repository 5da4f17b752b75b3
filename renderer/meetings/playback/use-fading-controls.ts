import { type FocusEvent, type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'

const restingTime = 2000

/**
 * Controls that lie on a picture and leave it alone when nobody needs them. A mouse keeps them for as long as it is on
 * the picture, and while that fills the screen for as long as it moves.
 */
export function useFadingControls(
  frame: RefObject<HTMLElement | null>,
  { isPlaying, isPhone }: { isPlaying: boolean; isPhone: boolean },
) {
  const [isVisible, setVisible] = useState(true)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isPointedAt = useRef(false)

  const isHeld = () => isPointedAt.current && !document.fullscreenElement

  function reveal() {
    clearTimeout(timer.current)
    setVisible(true)
  }

  function hideSoon() {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      const hasFocus = frame.current?.querySelector(':focus-visible') != null
      if (!isHeld() && !hasFocus) setVisible(false)
    }, restingTime)
  }

  function revealForNow() {
    reveal()
    if (!isHeld()) hideSoon()
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the functions are the same for every drawing.
  useEffect(() => {
    if (isPlaying) revealForNow()
  }, [isPlaying])
  useEffect(() => () => clearTimeout(timer.current), [])

  return {
    isVisible,
    revealForNow,
    /** For the frame around picture and controls */
    watching: {
      onPointerEnter({ pointerType }: PointerEvent) {
        if (pointerType === 'touch') return
        isPointedAt.current = true
        revealForNow()
      },
      onPointerMove({ pointerType }: PointerEvent) {
        if (pointerType !== 'touch') revealForNow()
      },
      onPointerLeave() {
        isPointedAt.current = false
        hideSoon()
      },
      onFocus: isPhone ? revealForNow : reveal,
      onBlur({ relatedTarget, currentTarget }: FocusEvent) {
        if (!currentTarget.contains(relatedTarget)) hideSoon()
      },
    },
  }
}
