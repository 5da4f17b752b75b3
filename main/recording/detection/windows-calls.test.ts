/*
 * Checks which call is found among a Zoom and a Teams window, and when a known call counts as
 * over. To be found, a call must be joined and also heard, or have its app at the microphone where
 * the list of sounds is incomplete. To go on, being joined is enough.
 */
import { expect, test } from 'vitest'
import type { MeetingWindow } from '../equipment/meeting-detection.ts'
import {
  type NativeMeetingSignals,
  type WindowsActivity,
  windowsActiveCall,
  windowsCallStillActive,
} from './windows-calls.ts'

const zoom: MeetingWindow = { appName: 'zoom', windowTitle: 'Zoom Meeting', windowId: 7, processId: 70 }
const teams: MeetingWindow = { appName: 'ms-teams', windowTitle: 'Budget', windowId: 8, processId: 80 }

/**
 * Both windows get the same joined value, so the process ids in audio decide which app is heard:
 * 70 is Zoom's, 80 is Teams'. With both there are two calls, and none is chosen.
 */
function seen(
  joined: NativeMeetingSignals['windows'][number]['joined'],
  { audio = [] as number[], audioComplete = true, microphone = [] as string[] } = {},
): WindowsActivity {
  return {
    native: {
      audioComplete,
      // Sound comes from a process that the app has started.
      audio: audio.map((ancestor) => ({ pid: 1, capture: false, ancestors: [ancestor] })),
      windows: [zoom, teams].map(({ windowId, processId = 0 }) => ({ windowId, pid: processId, joined })),
    },
    power: null,
    microphone: new Set(microphone),
  }
}

test.each([
  ['joined and heard', seen(true, { audio: [70] }), 'zoom:70:7'],
  ['heard, but perhaps not joined', seen(null, { audio: [70] }), undefined],
  ['joined without a sound', seen(true, { microphone: ['zoom'] }), undefined],
  [
    'joined, where not every sound is known',
    seen(true, { audioComplete: false, microphone: ['zoom'] }),
    'zoom:70:7',
  ],
  ['two at once', seen(true, { audio: [70, 80] }), undefined],
  ['nothing known', { native: null, power: null, microphone: null }, undefined],
])('on Windows, a call that is %s', (_case, activity, key) => {
  expect(windowsActiveCall([zoom, teams], activity)?.key).toBe(key)
})

test('on Windows, a call has ended when its app is silent, even if nobody can look into its window', () => {
  const call = { key: 'zoom:70:7', platform: 'zoom', ...zoom } as const
  // Not being joined outweighs Zoom's own sound. When joined is null, sound decides: from 70 the
  // answer stays open, from 80 alone Zoom is silent and its call is over, and an incomplete list
  // proves no silence.
  expect(windowsCallStillActive(call, seen(false, { audio: [70] }))).toBe(false)
  expect(windowsCallStillActive(call, seen(true))).toBe(true)
  expect(windowsCallStillActive(call, seen(null, { audio: [70] }))).toBeNull()
  expect(windowsCallStillActive(call, seen(null, { audio: [80] }))).toBe(false)
  expect(windowsCallStillActive(call, seen(null, { audioComplete: false }))).toBeNull()
})
