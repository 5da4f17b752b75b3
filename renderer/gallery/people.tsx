import { type ReactElement, type ReactNode, useRef, useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { t } from '#renderer/data/texts.ts'
import { AssigneePicker } from '#renderer/meetings/people/assignee-picker.tsx'
import { AttendeeNameInput } from '#renderer/meetings/people/attendee-name-input.tsx'
import { AttendeeOverflow } from '#renderer/meetings/people/attendee-overflow.tsx'
import { MobilePeopleSheet } from '#renderer/meetings/people/mobile-people-sheet.tsx'
import { PeoplePopover } from '#renderer/meetings/people/people-popover.tsx'
import { useChoice } from '#renderer/meetings/people/use-choice.ts'
import { pretend } from './pretended-service.ts'
import './people.css'

const person = (name: string, color: string, more: Partial<Person> = {}, index = name.length): Person => ({
  id: `00000000-0000-4000-8000-${String(index * 1_000 + name.charCodeAt(0)).padStart(12, '0')}`,
  name,
  email: `${name.split(' ')[0]?.toLowerCase()}@foliotill.example`,
  color,
  is_self: false,
  ...more,
})

/** Everyone that the account knows */
export const people = [
  person('Mira Lindt', '#7c8cf5', { is_self: true }),
  person('Priya Raman', '#b57bd6'),
  person('Tom Reyes', '#4f9f8f'),
  person('Maya Okafor', '#e0925c'),
  person('Sam Whitaker', '#6aa56a'),
  person('Hannah Vogel', '#8a9a4f', { email: 'hannah@readingroom.example' }),
  person('Elena Marlowe', '#cf6f8a', { email: null, meeting_title: 'Marlowe Books: five weeks in' }),
  person('Dr. Maximiliane Freifrau von Hohenstein-Wiesengrund', '#8fa3dc', {
    email: 'maximiliane.hohenstein-wiesengrund@stadtbibliothek.example',
  }),
  person('Kenji Mori', '#c2994a'),
  person('Jonas Weber', '#5d93c9'),
]
pretend('/people', people)

const [, priya] = people
const names = people.slice(1, 8).map(({ name }) => name)
const find = (name: string) => people.find((each) => each.name === name)
const nothing = async () => {}

function Page({ children }: { children: ReactNode }) {
  return <main className="people-page">{children}</main>
}

/** Faces that can be pressed, in the sizes that rows have. */
function Assignees() {
  const [assignee, setAssignee] = useState(priya)
  const choose = async (next: Person | undefined) => setAssignee(next)
  return (
    <Page>
      <AssigneePicker value={assignee?.id} onChange={choose} />
      <AssigneePicker value={assignee?.id} showName onChange={choose} />
      <AssigneePicker name="Lucía" showName onChange={nothing} />
      <AssigneePicker showName onChange={nothing} />
    </Page>
  )
}

function OpenPicker({ current, error }: { current?: Person; error?: string }) {
  const opener = useRef<HTMLButtonElement>(null)
  return (
    <Page>
      <button ref={opener} type="button" className="button">
        {t('Choose assignee')}
      </button>
      <PeoplePopover
        opener={opener}
        label={t('Choose assignee')}
        searchLabel={t('Search assignees')}
        listLabel={t('Assignees')}
        current={current}
        nobody={current ? 'offered' : 'selected'}
        error={error}
        onChoose={nothing}
        onClose={nothing}
      />
    </Page>
  )
}

function Attendees() {
  return (
    <Page>
      <AttendeeOverflow
        names={names}
        person={find}
        render={(name) => (
          <AttendeeNameInput
            value={name}
            draftKey={`gallery:${name}`}
            person={find(name)}
            excludedNames={names.filter((other) => other !== name)}
            save={nothing}
            onRemove={nothing}
          />
        )}
      />
    </Page>
  )
}

function Sheet({ removes = false }) {
  const choice = useChoice('')
  return (
    <Page>
      <MobilePeopleSheet
        title={removes ? t('Change attendee') : t('Assign to')}
        current={priya}
        choice={choice}
        allowUnassigned={!removes}
        onSelect={nothing}
        onRemove={removes ? nothing : undefined}
        onClose={() => {}}
      />
    </Page>
  )
}

export const peopleScreens: Record<string, ReactElement> = {
  'people-assignees': <Assignees />,
  'people-picker': <OpenPicker current={priya} />,
  'people-picker-failed': <OpenPicker error="Cannot connect to the Tandelo backend." />,
  'people-attendees': <Attendees />,
  'people-sheet': <Sheet />,
  'people-sheet-attendee': <Sheet removes />,
}
