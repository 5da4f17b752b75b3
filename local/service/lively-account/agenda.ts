/*
 * Makes a list of calendar events around the present moment. Today's events are placed by the
 * current half hour, the later ones by a day offset and a clock time, which on turns into
 * milliseconds. The event helper adds the end and the defaults, and joined and onPage supply the
 * details that several events share.
 */
import { randomUUID } from 'node:crypto'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { type Days, iso } from './days.ts'

const halfHour = 1_800_000

const links = {
  meet: 'https://meet.google.com/abc-defg-hij',
  teams: 'https://teams.microsoft.com/l/meetup-join/larkspur',
  zoom: 'https://northpier.zoom.us/j/91234567890',
}

/** The user's calendar from now on: a full today, ordinary weeks after it. */
export function makeAgenda({ on, now }: Days): CalendarEvent[] {
  const midnight = on(0, '00:00')
  // Rounds down to the half hour: 10:47 gives 10:30. The stand-up of 45 minutes is then still
  // going on, until 11:15.
  const begun = midnight + Math.floor((now - midnight) / halfHour) * halfHour
  // The details are spread last, so they win over the defaults, such as captureMode. Ids are new
  // in every call and can't serve to recognise an event from an earlier one.
  const event = (
    title: string,
    start: number,
    minutes: number,
    details: Partial<CalendarEvent> = {},
  ): CalendarEvent => ({
    id: randomUUID(),
    title,
    start: iso(start),
    end: iso(start + minutes * 60_000),
    allDay: false,
    joinEnabled: false,
    captureMode: 'disabled',
    ...details,
  })
  const joined = (meetingUrl: string) => ({ meetingUrl, joinEnabled: true, captureMode: 'bot' }) as const
  const onPage = (title: string) => ({
    eventUrl: `https://calendar.google.com/event?eid=${encodeURI(title)}`,
  })

  // At 22:40 these start at 22:30, 23:30, 0:00 and 0:30. The filter below then drops the last two,
  // as midnight already belongs to the next day.
  const today = [
    event('Stand-up with the shop team', begun, 45, joined(links.meet)),
    event('Weekly planning', begun + 2 * halfHour, 30, joined(links.meet)),
    event('Coffee with Maya', begun + 3 * halfHour, 30, { captureMode: 'desktop', ...onPage('coffee') }),
    event('Price list with Priya', begun + 4 * halfHour, 30, { meetingUrl: links.teams }),
  ]

  // Written in order of time after the all-day event. The test depends on that: it takes the first
  // three days as they appear.
  return [
    event('Launch week', midnight, 5 * 24 * 60, { allDay: true }),
    // Late on a Friday, the rest would make Saturday a day with meetings, and push one from next week off the page.
    ...today.filter(({ start }) => start < iso(on(0, '24:00'))),
    event('Launch: last questions', on(1, '10:00'), 45, joined(links.meet)),
    event('Interview: customer success', on(1, '14:00'), 60, { meetingUrl: links.zoom }),
    event('Dentist', on(1, '17:30'), 30, onPage('dentist')),
    event('Visit to The Reading Room', on(2, '11:00'), 120),
    event('Old tills: what Tom found', on(2, '15:30'), 30, joined(links.meet)),
    event('Marlowe Books: gift cards, returns and opening hours over the holidays', on(3, '09:30'), 30, {
      ...joined(links.teams),
    }),
    event('Monthly call with Kenji', on(4, '17:00'), 30, { meetingUrl: links.zoom }),
    event('Launch day', on(6, '09:00'), 30, joined(links.meet)),
    event('What the first ten shops say', on(8, '10:00'), 60, joined(links.meet)),
    event('Lease: the Ghent shop', on(9, '13:00'), 45, { meetingUrl: links.zoom }),
    event('Weekly planning', on(10, '10:00'), 30, joined(links.meet)),
    event('Board call', on(13, '15:00'), 90, joined(links.zoom)),
  ]
}
