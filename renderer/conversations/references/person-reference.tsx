/*
 * Shows a person's id as a chip with the name from the shared people list, looked up anew on each
 * render. The list's `refresh` is tied to live updates, so a changed name can reach chips already
 * on screen.
 */
import type { ReactNode } from 'react'
import { ofType, useLiveUpdates } from '#renderer/data/events.ts'
import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import './reference-chip.css'

/** A link to someone of the people directory; whoever isn't in it stays plain text. */
export function PersonReference({ id, children }: { id: string; children?: ReactNode }) {
  const people = useLibraryResource(library.people, true)
  useLiveUpdates(people.refresh, ofType('people', 'meetings'))
  const person = people.data?.find((each) => each.id === id || each.aliases?.includes(id))
  // Also the case while the list has no data yet: the link's text shows first, then the chip.
  if (!person) return children
  return (
    <PersonTooltip name={person.name} email={person.email} isSelf={person.is_self} showOnClick>
      <button type="button" className="reference-chip">
        <PersonAvatar person={person} name={person.name} />
        <span className="title">{person.name}</span>
      </button>
    </PersonTooltip>
  )
}
