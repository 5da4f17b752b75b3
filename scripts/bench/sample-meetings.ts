import type { Meeting, Utterance } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'

const names = ['Hannah', 'Tomás', 'Mei', 'Oluwaseun', 'Ingrid', 'Rahul', 'Zofia', 'Luca', 'Amara', 'Jonas']
const families = ['Bergström', 'Okafor', 'Lindqvist', 'Moreau', 'Tanaka', 'Nowak', 'Silva', 'Haddad']
const topics = ['Weekly planning', 'Budget review', 'Interview', 'Launch of the pilot', 'Customer call']
const sentences = [
  'I think we should look at the numbers again before we promise anything.',
  'Agreed.',
  'The first ten customers asked for the export, and three of them need it before the end of the month, so I’d rather begin with that.',
  'Could you share your screen for a moment?',
  'That depends on who writes to them. Last time it took us a week to find out.',
]

const nameOf = (index: number) =>
  `${names[index % names.length]} ${families[Math.floor(index / names.length) % families.length]}`

export function samplePeople(): Person[] {
  return Array.from({ length: names.length * families.length }, (_, index) => ({
    id: crypto.randomUUID(),
    name: nameOf(index),
    email: `person${index}@example.com`,
    is_self: false,
  }))
}

/** The newest was held an hour ago, each of the others half a day before the one above it. */
export function sampleMeetings(count: number): Meeting[] {
  return Array.from({ length: count }, (_, index) => ({
    id: crypto.randomUUID(),
    title: `${topics[index % topics.length]} ${count - index}`,
    started_at: new Date(Date.now() - 3_600_000 - index * 43_200_000).toISOString(),
    status: 'ready',
    source: ['google_meet', 'zoom', 'desktop'][index % 3],
    participants: Array.from({ length: 2 + (index % 4) }, (_, place) => nameOf(index + 7 * place)),
    avatar: { name: nameOf(index) },
    duration: 1_800,
  }))
}

/** Three hours of talk among four people. */
export function sampleUtterances(count: number): Utterance[] {
  const length = (3 * 3_600) / count
  return Array.from({ length: count }, (_, index) => ({
    speaker: nameOf((index * 7) % 4),
    text: `${sentences[index % sentences.length]} (${index + 1})`,
    start: index * length,
    end: (index + 1) * length,
  }))
}
