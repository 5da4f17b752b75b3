import { type FocusEvent, type MouseEvent, type ReactNode, useId, useState } from 'react'
import { TextTip } from '#renderer/kit/text-tip.tsx'
import './job-subtitle.css'

/** A line under a job's title. What doesn't fit shows in a tip, to the pointer and to the keyboard. */
export function JobSubtitle({ children }: { children: ReactNode }) {
  const id = useId()
  const [tip, setTip] = useState<{ text: string; line: HTMLElement }>()
  const hide = () => setTip(undefined)

  function show({ currentTarget: line }: MouseEvent<HTMLElement> | FocusEvent<HTMLElement>) {
    if (line.scrollWidth <= line.clientWidth) return
    setTip({ text: line.textContent, line })
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only shows what it says already.
    <small
      className="job-subtitle"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard reads what is cut off too.
      tabIndex={0}
      aria-describedby={tip && id}
      onMouseEnter={show}
      onMouseLeave={hide}
      onFocus={show}
      onBlur={hide}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !tip) return
        event.stopPropagation()
        hide()
      }}
    >
      {children}
      {tip && (
        <TextTip id={id} anchor={tip.line} isWide>
          {tip.text}
        </TextTip>
      )}
    </small>
  )
}
