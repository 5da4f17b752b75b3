/*
 * Checks pairs of window titles for whether the second belongs to another meeting. Each pair is
 * asked about twice, while the first meeting may still go on and once it has ended, because some
 * titles count only then.
 */
import { expect, test } from 'vitest'
import type { MeetingPlatform } from '#bridge/contract.ts'
import { isNextMeeting } from './next-meeting.ts'

// "Weekly sync" and "Room 1" differ in name, yet that tells nothing until the end; two titles
// starting with "Call with" are compared at once. Zoom's names are never compared, so its
// differing IDs must be told apart before that step.
test.each<[MeetingPlatform, before: string, after: string, atOnce: boolean, onceEnded: boolean]>([
  ['google_meet', 'Meet - abc-defg-hij', 'Meet - ABC-defg-hij - Google Chrome', false, false],
  ['google_meet', 'Meet - abc-defg-hij', 'Meet - klm-nopq-rst', true, true],
  ['zoom', 'Meeting ID: 812 3456 7890', 'Meeting ID: 812-3456-7891', true, true],
  ['zoom', 'Zoom Meeting', 'Zoom Meeting', false, false],
  ['zoom', 'Zoom Meeting', 'Zoom Meeting - Harbour shop', false, false],
  ['google_meet', 'Meet - Weekly - Microphone recording', 'Meet - Weekly - Audio playing', false, false],
  ['google_meet', 'Meet - Weekly', 'Meet - abc-defg-hij - Microphone recording', false, false],
  ['zoom', 'Chat', 'Participants', false, false],
  ['google_meet', 'Weekly (3)', 'Weekly (4)', false, false],
  ['teams', 'Weekly sync | Microsoft Teams', 'Room 1 | Microsoft Teams', false, true],
  ['teams', 'Call with Anna | Microsoft Teams', 'Call with Bob | Microsoft Teams', true, true],
  ['teams', 'Call with Anna | Microsoft Teams', 'Call with Anna', false, false],
])('%s: “%s”, then “%s”', (platform, before, after, atOnce, onceEnded) => {
  const [known, seen] = [before, after].map((windowTitle) => ({
    key: platform,
    platform,
    appName: '',
    windowTitle,
  })) as [never, never]
  // No events are passed and the time is fixed, so the two answers can differ through hasEnded
  // alone.
  const answers = [false, true].map((hasEnded) =>
    isNextMeeting(known, seen, { events: [], now: 0, hasEnded }),
  )
  expect(answers).toEqual([atOnce, onceEnded])
})
