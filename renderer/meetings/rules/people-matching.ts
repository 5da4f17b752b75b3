import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'

type Named = { title?: string; id?: string }

/** Names are compared by the user's own rules of small and capital letters. */
export const normalize = (value: string | null | undefined) => value?.trim().toLocaleLowerCase()
const fold = (value: string | null | undefined) => value?.trim().toLowerCase()

type People = readonly Person[]

/** Lists look somebody up for each of their rows, so the names of a directory are put in order once. */
const indexes = new Map([normalize, fold].map((by) => [by, new WeakMap<People, Map<string, Person[]>>()]))

function indexOf(people: People, by: typeof normalize) {
  const known = indexes.get(by)?.get(people)
  if (known) return known
  const index = new Map<string, Person[]>()
  for (const person of people) {
    const names = new Set([by(person.name) ?? '', ...(person.email ? [by(person.email) ?? ''] : [])])
    for (const name of names) index.set(name, [...(index.get(name) ?? []), person])
  }
  indexes.get(by)?.set(people, index)
  return index
}

const bearing = (name: string, people: People, by: typeof normalize) =>
  indexOf(people, by).get(by(name) ?? '') ?? []

const presentOnes = new WeakMap<People, People>()

function presentOf(people: People) {
  const present = presentOnes.get(people) ?? people.filter(({ deleted_at }) => !deleted_at)
  presentOnes.set(people, present)
  return present
}

const only = <Item>(items: readonly Item[]) => (items.length === 1 ? items[0] : undefined)

/** Of several with one name, whoever was in this meeting, or came from it. */
function single(namesakes: readonly Person[], { id, title }: Named) {
  const linked = id ? only(namesakes.filter(({ meeting_ids }) => meeting_ids?.includes(id))) : undefined
  const titled = title ? only(namesakes.filter(({ meeting_title }) => meeting_title === title)) : undefined
  return linked ?? titled ?? only(namesakes)
}

/** Who a meeting's row shows. An id counts more than the name, and somebody deleted is nobody. */
export function avatarPerson(
  people: readonly Person[],
  name: string,
  personId: string | undefined,
  meetingId?: string,
  meetingTitle?: string,
) {
  const present = presentOf(people)
  if (personId) return present.find(({ id, aliases }) => id === personId || aliases?.includes(personId))
  return single(bearing(name, present, fold), { id: meetingId, title: meetingTitle })
}

/** Who is behind the name of an attendee or speaker. */
export const matchMeetingPerson = (
  name: string,
  people: readonly Person[],
  meetingTitle?: string,
  meetingId?: string,
) => single(bearing(name, people, normalize), { id: meetingId, title: meetingTitle })

/** The addresses of those attendees about whom there is no doubt, for searching. */
export function attendeeEmails(
  names: readonly string[],
  meetingId: string | undefined,
  people: readonly Person[],
) {
  return names.flatMap((name) => {
    const namesakes = bearing(name, people, fold)
    const linked = namesakes.filter(({ meeting_ids }) => meetingId && meeting_ids?.includes(meetingId))
    const person = only(linked.length > 0 ? linked : namesakes)
    return person ? [person.email ?? ''] : []
  })
}

/** The organizer who spoke comes first, the user last. */
export function orderMeetingAttendees(names: readonly string[], people: readonly Person[], meeting: Meeting) {
  const organizer = meeting.avatar?.source === 'organizer' ? meeting.avatar : undefined

  function isOrganizer(name: string, person: Person | undefined) {
    if (!organizer) return false
    if (organizer.person_id && person) return organizer.person_id === person.id
    const email = normalize(organizer.email)
    return (
      normalize(organizer.name) === normalize(name) || (!!email && email === normalize(person?.email || name))
    )
  }

  const keys = new Map(
    names.map((name) => {
      const person = single(bearing(name, people, normalize), meeting)
      const spoke = meeting.utterances?.some(({ speaker }) => speaker === name)
      return [name, person?.is_self ? 2 : spoke && isOrganizer(name, person) ? 0 : 1]
    }),
  )
  return names.toSorted((one, other) => (keys.get(one) ?? 1) - (keys.get(other) ?? 1))
}
