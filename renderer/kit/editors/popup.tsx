import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'

type PopupProps = { className?: string; onClose: (byKey: boolean) => void; children: ReactNode }

/** Lies below its neighbour until Escape or a press outside the two. */
export function Popup({ className = '', onClose, children }: PopupProps) {
  const popup = useRef<HTMLDivElement>(null)
  const onPress = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof Node) || popup.current?.parentElement?.contains(target)) return
    // A field that goes away with the focus in it would leave without a word.
    const { activeElement } = document
    if (activeElement instanceof HTMLElement && popup.current?.contains(activeElement)) activeElement.blur()
    onClose(false)
  })
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing) return
    event.preventDefault()
    onClose(true)
  })
  useEffect(() => {
    const stop = new AbortController()
    const options = { capture: true, signal: stop.signal }
    document.addEventListener('pointerdown', (event) => onPress(event), options)
    document.addEventListener('keydown', (event) => onKeyDown(event), options)
    return () => stop.abort()
  }, [])
  return (
    <div ref={popup} className={`editor-popup ${className}`} data-dialog-popover>
      {children}
    </div>
  )
}
