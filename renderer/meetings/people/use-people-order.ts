import { useRef } from 'react'
import type { Person } from '#common/records/person.ts'

/** Whom a picker lists. While it is open nobody changes place: newcomers stand at the end, and who was deleted goes. */
export function usePeopleOrder(people: readonly Person[], isOpen: boolean) {
  const shown = useRef<ReadonlyMap<string, Person>>(new Map())
  const next = new Map(isOpen ? shown.current : undefined)
  for (const person of people) {
    if (person.deleted_at) next.delete(person.id)
    else next.set(person.id, person)
  }
  // The same people always give the same order, so a render that is thrown away leaves nothing behind.
  shown.current = next
  return [...next.values()]
}
