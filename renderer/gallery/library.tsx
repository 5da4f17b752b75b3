/*
 * Builds sample meetings and shows them in the real library list and detail pages. Dates are
 * counted from today when the module loads, so the samples stay recent. The same meeting objects
 * go to the pretended service, for components that ask for them by path, and straight into
 * MeetingDetail as props. The registrations run on import and so come before any render.
 */
import type { ReactElement, ReactNode } from 'react'
import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { meetingTarget } from '#renderer/app/place.ts'
import { ColumnPage } from '#renderer/kit/column-page.tsx'
import { EventDetail } from '#renderer/meetings/detail/event-detail.tsx'
import { MeetingDetail } from '#renderer/meetings/detail/meeting-detail.tsx'
import { Meetings } from '#renderer/meetings/library/meetings.tsx'
import { people } from './people.tsx'
import { pretend } from './pretended-service.ts'

/**
 * Gives a local date and time a number of days from today: on 4 May 2026, `at(-1, '10:00')` is
 * '2026-05-03T10:00'. With no zone in it, a date parser reads it as local time.
 */
const at = (days: number, time: string) => {
  const day = new Date()
  // `setDate` carries over month ends, so day 1 minus 1 becomes the last day of the month before.
  day.setDate(day.getDate() + days)
  // The Swedish locale writes dates as year-month-day in local time. `toISOString` would use UTC
  // and could land on the neighbouring day.
  return `${day.toLocaleDateString('sv')}T${time}`
}

/**
 * The avatar defaults to the first participant and is undefined without one. `more` is spread
 * last, which lets `launch` set its own avatar although it lists no participants.
 */
const meeting = (id: string, title: string, started_at: string, more: Partial<Meeting>): Meeting => ({
  id,
  title,
  started_at,
  status: 'ready',
  avatar: more.participants?.[0] ? { name: more.participants[0] } : undefined,
  ...more,
})

/**
 * `who` is an index into `people`; one past the end leaves both assignee fields undefined. `due`
 * counts days from today: `at(due, '')` ends in a bare 'T', and the slice keeps the ten characters
 * of the date.
 */
const action = (id: string, content: string, who: number, due: number): ActionItem => ({
  id,
  content,
  created_at: at(-1, '11:00'),
  completed: false,
  due_date: at(due, '').slice(0, 10),
  assignee: people[who]?.name,
  assignee_person_id: people[who]?.id,
  meeting_id: 'launch',
  meeting_title: 'Launch plan',
  meeting_source: 'google_meet',
})

/**
 * Each row is speaker, start and text. The end is set to start plus 4, so the row at 10 ends at
 * 14.
 */
const spoken = [
  ['Mira Lindt', 4, 'Thanks for making time. I’d like to leave with a plan and a price.'],
  ['Tom Reyes', 10, 'The app is ready for ten shops. For a hundred I’d want two more weeks.'],
  ['Maya Okafor', 15, 'Ten is good.'],
  ['Maya Okafor', 17, 'We can visit each one and watch how the first morning goes.'],
  ['Priya Raman', 27, 'I have seven who said yes, and four who are waiting for a price.'],
] as const

export const launch = meeting('launch', 'Launch plan', at(-1, '10:00'), {
  source: 'google_meet',
  duration: 2520,
  avatar: { name: 'Maya Okafor' },
  utterances: spoken.map(([speaker, start, text]) => ({ speaker, start, end: start + 4, text })),
  action_items: [
    action('price', 'Tell the four waiting shops the price', 1, 0),
    action('saturdays', 'Decide who answers the phone on Saturdays', 0, 1),
  ],
  notes: `## Decided

- We open to **ten shops first**, not to everyone.
- One price: **€60 a month**, no share of sales.

> “If I can go home at six, I’ll pay it twice.”
`,
})

/**
 * A minute past midnight puts this today yet already in the past at almost any hour, and just
 * after 'weekly' at 00:00.
 */
const crowded = meeting(
  'crowded',
  'Quarterly planning with the shops in the north, the two new ones in Ghent and everybody who helps them',
  at(0, '00:01'),
  { source: 'google_meet', duration: 7320, participants: people.map(({ name }) => name) },
)

pretend('/recordings', [])
for (const shown of [launch, crowded]) pretend(`/recordings/${shown.id}`, shown)
// Written newest first: today 00:01, today 00:00, yesterday, three days ago. Keep that order when
// adding a row.
pretend('/meetings', [
  crowded,
  meeting('weekly', 'Weekly planning', at(0, '00:00'), { processing_status: 'running' }),
  launch,
  meeting('kenji', 'Walk with Kenji', at(-3, '12:15'), { status: 'uncertain', participants: ['Kenji Mori'] }),
])

/**
 * Reports every meeting as not referenced, and toggling does nothing.
 */
const references = { has: () => false, toggle() {} }

const page = (content: ReactNode) => (
  <ColumnPage label="Meetings" className="meetings meeting-library">
    {content}
  </ColumnPage>
)

/**
 * A plain function called on import, not a component, so it must not use hooks. The tab is written
 * over whatever `meetingTarget` returns.
 */
const detail = (shown: Meeting, tab: 'notes' | 'transcript' = 'notes', isPending = false) =>
  page(
    <MeetingDetail
      meeting={shown}
      target={{ ...meetingTarget(shown.id), tab }}
      references={references}
      isPending={isPending}
      error=""
      refresh={async () => {}}
    />,
  )

/**
 * The variants are copies of `launch` with one field changed, which leaves the original whole. The
 * loading one drops the utterances and sets `isPending` as well.
 */
export const libraryScreens: Record<string, ReactElement> = {
  'library-list': <Meetings references={references} />,
  'library-notes': detail(launch),
  'library-crowded': detail(crowded),
  'library-transcript': detail(launch, 'transcript'),
  'library-loading': detail({ ...launch, utterances: undefined }, 'notes', true),
  'library-failed': detail({ ...launch, processing_status: 'failed' }),
  'library-local': detail({ ...launch, local: true }),
  'library-event': page(
    <EventDetail
      event={{
        id: 'event',
        title: 'Stand-up',
        start: at(1, '09:00'),
        end: at(1, '09:15'),
        allDay: false,
      }}
    />,
  ),
}
