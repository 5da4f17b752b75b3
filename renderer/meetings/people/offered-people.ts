import type { Person } from '#common/records/person.ts'
import { normalize } from '../rules/people-matching.ts'

type Wishes = {
  query: string
  /** Names that the meeting has already. */
  excludedNames?: readonly string[]
  /** Who is offered in spite of their name, by id. */
  kept: readonly (string | undefined)[]
  /** All as they were searched, by id: whoever was found then stays while somebody corrects their name. */
  former?: ReadonlyMap<string, Person>
}

/** Whom a picker shows of those it knows. */
export function offeredPeople(people: readonly Person[], wishes: Wishes) {
  const { query, excludedNames = [], kept, former } = wishes
  const taken = new Set(excludedNames.map(normalize))
  const isTaken = ({ name, email }: Person) =>
    taken.has(normalize(name)) || (!!email && taken.has(normalize(email)))
  const wanted = normalize(query) ?? ''
  const isFound = (person?: Person) =>
    !!person && `${person.name} ${person.email ?? ''}`.toLocaleLowerCase().includes(wanted)
  return people.filter(
    (person) =>
      !person.deleted_at &&
      (kept.includes(person.id) || !isTaken(person)) &&
      (isFound(person) || isFound(former?.get(person.id))),
  )
}
