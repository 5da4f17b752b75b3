import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import './resize-handle.css'

type ResizeHandleProps = {
  label: string
  width: number
  min: number
  max: number
  /** The handle is the panel's left edge instead of its right one. */
  reverse?: boolean
  /** Receives widths within the bounds only. */
  onChange: (width: number) => void
}

/** The edge by which a panel is made wider or narrower, with the pointer or the arrow keys. */
export function ResizeHandle({ label, width, min, max, reverse = false, onChange }: ResizeHandleProps) {
  const drag = useRef<{ x: number; width: number }>(undefined)
  const change = (from: number, travel: number) =>
    onChange(Math.max(min, Math.min(max, from + (reverse ? -travel : travel))))

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    drag.current = { x: event.clientX, width }
    event.currentTarget.setPointerCapture(event.pointerId)
    event.preventDefault()
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
    event.preventDefault()
    change(width, event.key === 'ArrowRight' ? 10 : -10)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule that can be moved is a control, which <hr> isn't.
    <div
      className={`resize-handle ${reverse ? 'left' : 'right'}`}
      role="separator"
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={label}
      aria-valuenow={Math.round(width)}
      aria-valuemin={min}
      aria-valuemax={max}
      onPointerDown={onPointerDown}
      onPointerMove={({ clientX }) => {
        if (drag.current) change(drag.current.width, clientX - drag.current.x)
      }}
      onPointerUp={(event) => {
        drag.current = undefined
        event.currentTarget.releasePointerCapture(event.pointerId)
      }}
      onPointerCancel={() => {
        drag.current = undefined
      }}
      onKeyDown={onKeyDown}
    />
  )
}
