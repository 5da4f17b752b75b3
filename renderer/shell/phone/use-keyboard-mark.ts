import { useEffect } from 'react'
import { desktop } from '#renderer/data/desktop.ts'

/** A browser's own bars come and go with less. */
const leastKeyboard = 120

/** The keyboard may have come up over the very place where its user is about to write. */
function showCaret() {
  const field = document.activeElement
  const isText = field instanceof HTMLElement && field.isContentEditable
  const place = isText ? getSelection()?.focusNode?.parentElement : field
  place?.scrollIntoView({ block: 'nearest' })
}

/** Marks the page while an on-screen keyboard covers part of the window, and tells the style sheet how much. */
export function useKeyboardMark() {
  useEffect(() => {
    const viewport = window.visualViewport
    if (desktop || !viewport) return
    const root = document.documentElement

    function measure() {
      if (!viewport) return
      // Zooming in shows less of the page, too.
      const covered = innerHeight - viewport.height * viewport.scale
      const isOpen = covered > leastKeyboard
      const wasOpen = root.classList.contains('mobile-keyboard-open')
      root.classList.toggle('mobile-keyboard-open', isOpen)
      // No value takes the property away: set anew, it would have the whole page styled again at every start.
      root.style.setProperty('--keyboard-height', isOpen ? `${covered}px` : '')
      if (isOpen && !wasOpen) showCaret()
    }
    measure()
    viewport.addEventListener('resize', measure)
    return () => {
      viewport.removeEventListener('resize', measure)
      root.classList.remove('mobile-keyboard-open')
      root.style.removeProperty('--keyboard-height')
    }
  }, [])
}
