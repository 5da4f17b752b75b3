/*
 * Shows its text in a tip while one flag is set, which pointer and focus events share. The last
 * event wins: a pointer that leaves hides the tip even if the button still has the focus.
 */
import { Info } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import { TextTip } from '#renderer/kit/text-tip.tsx'
import './about-button.css'

/** A sign that says what something does while it is pointed at or has the focus. */
export function AboutButton({ label, children }: { label: string; children: string }) {
  // Referred to only while the tip is rendered, so aria-describedby doesn't point at a missing
  // element.
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  const [isShown, setShown] = useState(false)
  const [show, hide] = [() => setShown(true), () => setShown(false)]
  return (
    <button
      ref={button}
      type="button"
      className="about-button"
      aria-label={label}
      aria-describedby={isShown ? id : undefined}
      onPointerEnter={show}
      onPointerLeave={hide}
      onFocus={show}
      onBlur={hide}
    >
      <Info aria-hidden />
      {isShown && (
        <TextTip id={id} anchor={button.current}>
          {children}
        </TextTip>
      )}
    </button>
  )
}
