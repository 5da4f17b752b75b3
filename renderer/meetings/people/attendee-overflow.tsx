import type { ReactNode } from 'react'
import type { Person } from '#common/records/person.ts'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import './people.css'

type AttendeeOverflowProps = {
  /** In their order, each once. */
  names: readonly string[]
  /** Whom a name stands for. */
  person: (name: string) => Person | undefined
  /** The field of a name, an `AttendeeNameInput`. It may stand on the page twice. */
  render: (name: string) => ReactNode
}

/** A meeting's people in one line. Those who don't fit wait behind its end. */
export function AttendeeOverflow({ names, person, render }: AttendeeOverflowProps) {
  return (
    <div className="attendees">
      {names.map((name) => (
        <span key={name} className="attendee-chip">
          <PersonAvatar person={person(name)} name={name} />
          {render(name)}
        </span>
      ))}
    </div>
  )
}
