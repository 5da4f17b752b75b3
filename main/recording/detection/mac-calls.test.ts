import { expect, test } from 'vitest'
import type { DetectedCall, MeetingWindow } from '../equipment/meeting-detection.ts'
import { createAutoRecordingSource } from './auto-recording-source.ts'
import { activeCall, callStillActive, detectMeetingPlatform, type MacSignals } from './mac-calls.ts'
import { windowPlatform } from './meeting-windows.ts'

const window = (appName: string, windowTitle: string, windowId = 1): MeetingWindow => ({
  appName,
  windowTitle,
  windowId,
})
const meet = window('Google Chrome', 'Meet - abc-defg-hij')
const wakeLock = 'pid 71(Google Chrome): NoDisplaySleepAssertion named: "Blink Wake Lock"'
const playing = (app: string) => `pid 72(${app}): NoIdleSleepAssertion named: "audio-playing"`
const webRTC = (app: string) => `pid 72(${app}): named: "WebRTC has active PeerConnections"`
const teamsLine = 'pid 73(MSTeams): NoDisplaySleepAssertion named: "Microsoft Teams Call in progress"'
const zoomLine = 'pid 74(zoom.us): PreventUserIdleDisplaySleep named: "Describe Activity Type"'
const slackAudio = [
  { bundleId: 'com.tinyspeck.slackmacgap.helper', input: true, output: false },
  { bundleId: 'com.tinyspeck.slackmacgap', input: false, output: true },
]
const huddle = window('Slack', 'Huddle with Ada')

test.each([
  ['Google Chrome', 'Standup - Google Meet', 'google_meet'],
  ['Safari', 'Meet - ', undefined],
  ['Notes', 'Meet - Budget', undefined],
  ['msedge', 'Budget | Meeting | Microsoft Teams', 'teams'],
  ['Firefox', 'Zoom Meeting', 'zoom'],
  ['Google Chrome', '(3) WhatsApp call 🔊', 'whatsapp'],
  ['Google Chrome', 'WhatsApp for teams', undefined],
  ['\u200eWhatsApp', 'WhatsApp', undefined],
  ['\u200eWhatsApp', 'WhatsApp video call', 'whatsapp'],
  ['Slack', 'Huddles are here', undefined],
  ['Slack', 'Huddle: general', 'slack'],
  ['zoom.us', 'Zoom Workplace', 'zoom'],
  ['ms-teams', 'Calendar', 'teams'],
])('a window of %s that says “%s” shows: %s', (appName, windowTitle, platform) => {
  expect(windowPlatform({ appName, windowTitle })).toBe(platform)
})

test.each<[string, Partial<MacSignals>, Partial<DetectedCall> | null]>([
  ['Meet keeps Chrome’s screen on', { windows: [meet], assertions: wakeLock }, { platform: 'google_meet' }],
  ['a page that only plays', { windows: [meet], assertions: playing('Google Chrome') }, null],
  [
    'Meet in Safari',
    { windows: [window('Safari', 'Meet - Budget')], assertions: playing('Safari') },
    { key: 'google_meet:Safari' },
  ],
  [
    'another app’s line',
    { windows: [meet], assertions: `${playing('Google Chrome')}\nBlink Wake Lock` },
    null,
  ],
  ['Teams without a window', { assertions: teamsLine }, { key: 'teams:Microsoft Teams', windowTitle: '' }],
  [
    'Teams, which shows other windows, too',
    {
      windows: [
        window('Microsoft Teams', 'Chat | Ada | Microsoft Teams', 4),
        window('Microsoft Teams', 'Weekly sync | Microsoft Teams', 5),
      ],
      assertions: teamsLine,
    },
    { windowTitle: 'Weekly sync | Microsoft Teams', windowId: 5 },
  ],
  [
    'two windows of one call',
    {
      windows: [window('zoom.us', 'Zoom Meeting'), window('zoom.us', 'Zoom Workplace', 2)],
      assertions: zoomLine,
    },
    { key: 'zoom:zoom.us', windowTitle: 'Zoom Meeting' },
  ],
  [
    'two calls at once',
    { windows: [meet, window('zoom.us', 'Zoom Meeting')], assertions: `${wakeLock}\n${zoomLine}` },
    null,
  ],
  ['a huddle that is heard', { windows: [huddle], audio: slackAudio }, { windowTitle: 'Huddle with Ada' }],
  ['a huddle that others have', { windows: [huddle], audio: slackAudio, slackJoined: false }, null],
  ['a huddle without a window', { slackJoined: true }, { key: 'slack:Slack', windowTitle: 'Huddle' }],
  [
    'a WhatsApp call',
    { windows: [window('WhatsApp', 'WhatsApp video call')], whatsappJoined: true },
    { platform: 'whatsapp', kind: 'video' },
  ],
  ['a WhatsApp call that rings', { windows: [window('WhatsApp', 'WhatsApp voice call')] }, null],
])('on a Mac, the call in %s', (_case, signals, call) => {
  const found = activeCall({ windows: [], assertions: '', ...signals })
  if (call) expect(found).toMatchObject(call)
  else expect(found).toBeNull()
})

test('a call goes on for as long as its own app says so', () => {
  const quiet: MacSignals = { windows: [], assertions: '' }
  const call = (key: string) => {
    const [platform, appName] = key.split(':') as [DetectedCall['platform'], string]
    return { key, platform, appName, windowTitle: '' }
  }
  const inMeet = call('google_meet:Google Chrome')
  // The tab is behind others, and the screen may sleep.
  expect(callStillActive(inMeet, { ...quiet, assertions: webRTC('Google Chrome') })).toBe(true)
  expect(callStillActive(inMeet, { ...quiet, assertions: playing('Google Chrome') })).toBe(false)
  expect(callStillActive(call('whatsapp:WhatsApp'), quiet)).toBeNull()
  expect(callStillActive(call('whatsapp:Safari'), { ...quiet, assertions: playing('Safari') })).toBe(false)
  const inHuddle = { ...quiet, windows: [huddle], slackJoined: true, assertions: teamsLine }
  expect(callStillActive(call('slack:Slack'), inHuddle)).toBe(true)
  expect(callStillActive(call('teams:Microsoft Teams'), inHuddle)).toBe(true)
  expect(callStillActive(call('slack:Slack'), { ...inHuddle, slackJoined: false })).toBe(false)
})

test('a selected window alone says whose meeting is recorded', () => {
  expect(detectMeetingPlatform([meet], `${wakeLock}\n${zoomLine}`)).toBeUndefined()
  expect(detectMeetingPlatform([meet], wakeLock)).toBe('google_meet')
  expect(detectMeetingPlatform([meet], wakeLock, window('Notes', 'Zoom Meeting'))).toBeUndefined()
})

test('the window that shows the call is offered for filming once, until the user chooses', () => {
  const source = createAutoRecordingSource()
  const call: DetectedCall = {
    key: 'zoom',
    platform: 'zoom',
    appName: 'zoom.us',
    windowTitle: 'Zoom Workplace',
  }
  const workplace = window('zoom.us', 'Zoom Workplace', 1)
  const meeting = window('zoom.us', 'Zoom Meeting', 2)
  expect(source.next(call, [workplace], false)).toBeUndefined()
  expect(source.next(call, [workplace, meeting], true)).toBeUndefined()
  expect(source.next(call, [workplace, meeting], false)).toBe(meeting)
  expect(source.next(call, [workplace, meeting], false)).toBeUndefined()
  const next = { ...call }
  source.reset(next)
  source.override()
  expect(source.next(next, [meeting], false)).toBeUndefined()
  expect(source.next({ ...call }, [meeting], false)).toBe(meeting)
})
