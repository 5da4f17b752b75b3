import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { placeBeside } from './place-beside.ts'
import './text-tip.css'

type TextTipProps = {
  /** For the `aria-describedby` of what it explains. */
  id: string
  anchor: HTMLElement | null
  /** For a line that was cut. */
  isWide?: boolean
  children: ReactNode
}

/** A line or two above what they explain. Whoever shows it takes it away again. */
export function TextTip({ id, anchor, isWide = false, children }: TextTipProps) {
  const tip = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    if (tip.current && anchor) placeBeside(tip.current, anchor, { side: 'above', distance: 8, margin: 12 })
  })
  return createPortal(
    <span ref={tip} id={id} role="tooltip" className={isWide ? 'text-tip wide' : 'text-tip'}>
      {children}
    </span>,
    document.body,
  )
}
