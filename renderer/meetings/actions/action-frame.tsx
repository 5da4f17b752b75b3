import { type ReactNode, useEffect, useRef } from 'react'
import { app } from '#renderer/app/app.ts'
import type { MeetingTarget } from '#renderer/app/place.ts'
import type { ActionRowProps } from './action-row.tsx'
import { reveal } from './reveal.ts'
import './action-row.css'

type FrameProps = Pick<ActionRowProps, 'action' | 'isReferenced' | 'isHighlighted' | 'isFar'> & {
  className?: string
  children: ReactNode
}

/** The link that was followed last: it scrolls to its action once. */
let followed: MeetingTarget | null = null

/** What every row shows of its action's state, in whichever layout. */
export function ActionFrame(props: FrameProps) {
  const { action, isReferenced, isHighlighted, className = '', isFar = false, children } = props
  const row = useRef<HTMLLIElement>(null)
  const wasFar = useRef(isFar)

  useEffect(() => {
    const { meetingTarget } = app().get()
    if (!isHighlighted || meetingTarget === followed) return
    const frame = requestAnimationFrame(() => {
      // Once it and those around it are complete, they are higher or lower than was thought.
      if (!isFar) followed = meetingTarget
      if (row.current) reveal(row.current, wasFar.current)
    })
    return () => cancelAnimationFrame(frame)
  }, [isHighlighted, isFar])

  const classes = {
    far: isFar,
    completed: action.completed,
    highlighted: isHighlighted,
    referenced: isReferenced,
  }
  const names = Object.entries(classes).flatMap(([name, isOn]) => (isOn ? [name] : []))
  return (
    <li ref={row} className={['action-row', className, ...names].join(' ')} data-action-id={action.id}>
      {/* Its fields and buttons come as it nears the view: those of thousands would take seconds. */}
      {isFar ? (
        <div className="line">
          <span className="state">
            <span className="checkbox" />
          </span>
          <span className="title">{action.content}</span>
        </div>
      ) : (
        children
      )}
    </li>
  )
}
