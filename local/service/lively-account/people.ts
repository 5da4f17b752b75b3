import { randomUUID } from 'node:crypto'
import type { Person } from '#common/records/person.ts'

const person = (name: string, email: string, color: string): Person => ({
  id: randomUUID(),
  name,
  email,
  color,
  is_self: false,
})

/** The user runs a small company whose app helps independent bookshops. These are the people around it. */
export function makePeople() {
  return {
    maya: person('Maya Lindqvist', 'maya@larkspur.example', '#cf91ce'),
    tom: person('Tom Adeyemi', 'tom@larkspur.example', '#60a886'),
    priya: person('Priya Nair', 'priya@larkspur.example', '#d8b47c'),
    jonas: person('Jonas Weber', 'jonas@larkspur.example', '#8fa3dc'),
    sam: person('Sam Okafor', 'sam@larkspur.example', '#7cbdb5'),
    elena: person('Elena Rossi', 'elena@marlowebooks.example', '#d58989'),
    hannah: person('Hannah Klein', 'hannah@thereadingroom.example', '#79b9cf'),
    kenji: person('Kenji Watanabe', 'kenji@northpier.example', '#b0bc78'),
  }
}

export type People = ReturnType<typeof makePeople>
