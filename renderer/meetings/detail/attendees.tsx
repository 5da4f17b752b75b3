/*
 * Shows a meeting's attendees as names that can be edited, each tied to a person where one is
 * found. Renames and removals go through `changes.editSpeakers`, which queues them behind the
 * meeting's other changes. The names themselves come from the `meeting` prop, so a change is seen
 * once the caller passes the changed meeting.
 */
import { useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { meetings } from '../meetings.ts'
import { AttendeeNameInput } from '../people/attendee-name-input.tsx'
import { AttendeeOverflow } from '../people/attendee-overflow.tsx'
import { useDirectory } from '../people/use-directory.ts'
import { people } from '../rules/meeting-facts.ts'
import { matchMeetingPerson, orderMeetingAttendees } from '../rules/people-matching.ts'
import { draftKey } from './draft-key.ts'

/** Who was there: each name can be corrected, given to somebody else, or taken out. */
export function Attendees({ meeting }: { meeting: Meeting }) {
  const isPhone = usePhoneLayout()
  const { people: directory } = useDirectory()
  const { changes } = meetings()
  /** Whom the user has just chosen for a name; the directory may link them to the meeting only later. */
  const [chosen, setChosen] = useState<ReadonlyMap<string, Person>>(new Map())
  const [removed, setRemoved] = useState('')
  // One operation serves all the rows: while it is busy no other name can be removed by its
  // button, and its error stands below the list.
  const removal = useOperation()

  function personOf(name: string) {
    const pick = chosen.get(name)
    // The pick is looked up again, as the directory may list that person under another id by now:
    // a pick with id `a` finds the entry `b` whose `aliases` include `a`. Failing that, the name
    // is matched, and the pick itself comes last.
    const current = pick && directory.find(({ id, aliases }) => id === pick.id || aliases?.includes(pick.id))
    return current ?? matchMeetingPerson(name, directory, meeting.title, meeting.id) ?? pick
  }

  function remove(name: string) {
    // During a removal the noted name must stay, or another row would be shown as the one being
    // removed.
    if (!removal.busy) setRemoved(name)
    return removal.run(() => changes.editSpeakers(meeting.id, { operation: 'remove', names: [name] }))
  }

  const attendees = people(meeting)
  const names = isPhone ? orderMeetingAttendees(attendees, directory, meeting) : attendees
  return (
    <>
      <AttendeeOverflow
        names={names}
        person={personOf}
        render={(name) => (
          <AttendeeNameInput
            value={name}
            draftKey={draftKey(meeting, `speaker:${name}`)}
            person={personOf(name)}
            excludedNames={attendees.filter((other) => other !== name)}
            onSelect={(person) => setChosen((before) => new Map(before).set(person.name, person))}
            save={(to, from, person) =>
              changes.editSpeakers(meeting.id, {
                operation: 'rename',
                names: [from],
                name: to,
                person_id: person?.id,
              })
            }
            onRemove={() => remove(name)}
            removing={removal.busy && removed === name}
            removeDisabled={removal.busy}
            onDeleteCurrent={() => changes.editSpeakers(meeting.id, { operation: 'remove', names: [name] })}
          />
        )}
      />
      <ErrorLine>{removal.error}</ErrorLine>
    </>
  )
}
