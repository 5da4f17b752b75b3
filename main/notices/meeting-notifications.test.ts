/*
 * Plays days of meetings on a clock moved by hand, and reads what a pretended program has shown.
 * Signing in comes first, because a notice without an owner is dropped. After that `agenda` leads
 * to reminders, while `ready` and `failed` tell of results. Receipts lie in the pretended
 * program's folder, so a second `MeetingNotifications` over the same program behaves like the app
 * after a restart.
 */
import { readdirSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AppNotice } from '#bridge/contract.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import { notifications } from '#local/desktop/notification.ts'
import { createPlayedClock } from '../played-clock.test-support.ts'
import { MeetingNotifications } from './meeting-notifications.ts'
import { pretendProgram } from './pretended-program.test-support.ts'

const minute = 60_000
const day = 24 * 60 * minute

async function startNotifications() {
  const pretended = pretendProgram()
  // Nine o’clock in every time zone: some are half an hour off.
  const clock = createPlayedClock(new Date(2026, 4, 4, 9).getTime())
  // Reads the window's state at each call, so a test can change it midway. True means that the
  // notice was taken inside, and no system notice follows.
  const inside = vi.fn((_notice: AppNotice) => pretended.window.isInFront)
  function start() {
    const notifications = new MeetingNotifications(inside, pretended.program, clock)
    onTestFinished(async () => {
      // Receipts are read only when those before them are written.
      const { owner } = notifications
      // Setting the same owner again would only await the earlier read. Leaving and coming back
      // starts a new one, which ends after the pending writes.
      await notifications.setOwner(undefined)
      await notifications.setOwner(owner)
    })
    return notifications
  }
  const meetings = start()
  await meetings.setOwner('mira')
  // The start is fixed when the event is made, `ahead` milliseconds from the clock's present.
  // Passing the same object again later therefore keeps its receipt key, while a new call after
  // time has passed gives another.
  const event = (ahead: number, changes: Partial<CalendarEvent> = {}): CalendarEvent => ({
    id: 'standup',
    title: 'Stand-up',
    start: new Date(clock.now() + ahead).toISOString(),
    allDay: false,
    meetingUrl: 'https://meet.google.com/abc',
    ...changes,
  })
  return { ...pretended, clock, inside, start, meetings, event }
}

test('reminds once, a minute before an online meeting, and opens its link', async () => {
  const { meetings, event, clock, shown, choose, follow, window, inside } = await startNotifications()
  window.isInFront = true
  const standup = event(10 * minute)
  meetings.agenda([standup])
  // The meeting is at 9:10, so its reminder is due at 9:09. At 9:05 the second agenda replaces the
  // first timer with one of four minutes; one millisecond before its end nothing may show.
  clock.pass(5 * minute)
  meetings.agenda([standup])
  clock.pass(4 * minute - 1)
  expect(shown()).toEqual([])
  clock.pass(1)
  expect(shown()).toEqual([
    expect.stringMatching(/^Stand-up: Starting at \d+:10.*\. Click to open Google Meet\.$/),
  ])
  expect([...notifications][0]?.options.actions).toEqual([{ type: 'button', text: 'Open Google Meet' }])
  // The delay is now 0, so the agenda reminds at once, and only the receipt keeps the notice from
  // showing twice.
  meetings.agenda([standup])
  expect(shown()).toHaveLength(1)
  choose(0)
  expect(follow).toHaveBeenCalledWith('https://meet.google.com/abc')
  // Same id, but a start at 9:09:30 instead of 9:10, hence a new key and a new reminder. The count
  // is still one because the chosen notice is gone.
  meetings.agenda([event(minute / 2)])
  expect(shown()).toHaveLength(1)
  // Reminders carry no meeting id, so they go to the system even with the window in front.
  expect(inside).not.toHaveBeenCalled()
})

// Half a minute ahead is within the reminder's minute, so a meeting that qualifies is told at
// once, without moving the clock. An empty button stands for no notice. The first row does reach
// the reminder, its delay being negative, but is refused there for having begun. `notzoom.us`
// merely ends like Zoom's host and gets the general label.
test.each<[string, number, Partial<CalendarEvent>, string]>([
  ['that has begun', -1, {}, ''],
  ['that lasts all day', minute / 2, { allDay: true }, ''],
  ['without a link', minute / 2, { meetingUrl: undefined }, ''],
  ['with a link that isn’t safe', minute / 2, { meetingUrl: 'http://zoom.us/1' }, ''],
  ['with a broken link', minute / 2, { meetingUrl: 'zoom' }, ''],
  ['in a part of Zoom', minute / 2, { meetingUrl: 'https://acme.zoom.us/1' }, 'Open Zoom'],
  ['in Teams', minute / 2, { meetingUrl: 'https://teams.live.com/1' }, 'Open Microsoft Teams'],
  ['elsewhere', minute / 2, { meetingUrl: 'https://notzoom.us/1' }, 'Open Meeting'],
])('a meeting %s gets the reminder it needs', async (_, ahead, changes, button) => {
  const { meetings, event } = await startNotifications()
  meetings.agenda([event(ahead, changes)])
  expect([...notifications].map(({ options }) => options.actions?.[0]?.text)).toEqual(button ? [button] : [])
})

test('tells once what became of a meeting, even after a restart, until two weeks have passed', async () => {
  const { meetings, start, clock, shown, choose, window, inside } = await startNotifications()
  const open = vi.fn()
  const notes = { id: 'm1', revision: 1, kind: 'ready', title: 'Stand-up' }
  const failure = { id: 'm2', revision: 3, kind: 'failed', title: 'Review' }
  // The repeated item has the same key, `notes:m1:1`, and is skipped. The failure brings no
  // `event_key`, so its key is made up as `failed:m2:3`.
  meetings.ready([notes, failure, notes], open)
  expect(shown()).toEqual([
    'Stand-up: Meeting notes and action items are ready.',
    'Review: Meeting processing failed. Open the meeting to retry.',
  ])
  choose()
  expect(open.mock.calls).toEqual([['m1']])

  window.isInFront = true
  // A new revision makes a new key, so the same meeting is told again, this time inside the
  // window.
  meetings.ready([{ ...notes, revision: 2 }], open)
  expect(inside).toHaveBeenLastCalledWith({
    owner: 'mira',
    title: 'Stand-up',
    body: 'Meeting notes and action items are ready.',
    id: 'm1',
  })
  window.isInFront = false
  // Reading them again waits until they are written.
  await meetings.setOwner(undefined)
  await meetings.setOwner('mira')
  notifications.clear()

  const restarted = start()
  // Not awaited yet, so that `ready` arrives while the receipts are still being read. Its notices
  // are put off until then, and find their keys already there.
  const isLoaded = restarted.setOwner('mira')
  restarted.ready([notes, failure], open)
  await isLoaded
  expect(shown()).toEqual([])
  clock.pass(14 * day)
  // Old receipts are dropped only when a new one is written. This notice has to come first: it
  // removes those that are exactly 14 days old, and so the notes after it are told again.
  restarted.failed([{ id: 'm3', title: 'Retro', event_key: 'local:m3' }], open)
  restarted.ready([notes], open)
  expect(shown()).toHaveLength(2)
})

test('each account has its own receipts, which stay in their folder, and its own notices', async () => {
  const { meetings, event, clock, shown, folder, program } = await startNotifications()
  const open = vi.fn()
  const notes = { id: 'm1', revision: 1, kind: 'ready', title: 'Stand-up' }
  meetings.agenda([event(10 * minute)])
  meetings.ready([notes], open)
  const [old] = notifications
  // The owner changes and the old notices close before the first wait inside `setOwner`, which is
  // why both are checked without awaiting it.
  const isSwitched = meetings.setOwner('../ben')
  expect(meetings.owner).toBe('../ben')
  expect(shown()).toEqual([])
  old?.choose()
  expect(open).not.toHaveBeenCalled()
  await isSwitched
  // Would have set off mira's reminder after nine minutes, had the switch not cancelled it.
  clock.pass(10 * minute)
  expect(shown()).toEqual([])

  // This user has no receipt for the notes yet, so only the preference holds them back. The
  // receipt is written all the same, and switching on again doesn't bring them up.
  await program.notificationPreference.setNotificationsEnabled(false)
  meetings.ready([notes], open)
  await program.notificationPreference.setNotificationsEnabled(true)
  meetings.ready([notes], open)
  expect(shown()).toEqual([])
  await meetings.setOwner('mira')
  await meetings.setOwner('../ben')
  // Returning to each owner has waited for the writes, so the files are there. The slash in
  // `../ben` is encoded, which keeps the name inside the folder.
  expect(readdirSync(folder).sort()).toEqual([
    'meeting-notifications-..%2Fben.json',
    'meeting-notifications-mira.json',
    'notification-preferences.json',
  ])
})
