import { type ReactNode, useEffect, useRef } from 'react'
import { app } from '#renderer/app/app.ts'
import type { MeetingTarget } from '#renderer/app/place.ts'
import type { ActionRowProps } from './action-row.tsx'
import { reveal } from './reveal.ts'
import './action-row.css'

type FrameProps = Pick<ActionRowProps, 'action' | 'isReferenced' | 'isHighlighted'> & {
  className?: string
  children: ReactNode
}

/** The link that was followed last: it scrolls to its action once. */
let followed: MeetingTarget | null = null

/** What every row shows of its action's state, in whichever layout. */
export function ActionFrame({ action, isReferenced, isHighlighted, className = '', children }: FrameProps) {
  const row = useRef<HTMLLIElement>(null)

  useEffect(() => {
    const { meetingTarget } = app().get()
    if (!isHighlighted || meetingTarget === followed) return
    const frame = requestAnimationFrame(() => {
      followed = meetingTarget
      if (row.current) reveal(row.current)
    })
    return () => cancelAnimationFrame(frame)
  }, [isHighlighted])

  const classes = { completed: action.completed, highlighted: isHighlighted, referenced: isReferenced }
  const names = Object.entries(classes).flatMap(([name, isOn]) => (isOn ? [name] : []))
  return (
    <li ref={row} className={['action-row', className, ...names].join(' ')} data-action-id={action.id}>
      {children}
    </li>
  )
}
