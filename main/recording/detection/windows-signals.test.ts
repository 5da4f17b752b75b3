/*
 * Checks how the text that Windows tools print becomes sets of program names, and what a sample
 * holds when a tool fails. The parsers get made-up output directly. The sampling test passes in a
 * fake window list and a fake tool runner, so no real program is run.
 */
import { expect, test } from 'vitest'
import {
  microphoneProcesses,
  type OpenWindow,
  parseNativeSignals,
  powerProcesses,
  sampleWindowsMeeting,
} from './windows-signals.ts'

const microphone = 'HKEY_CURRENT_USER\\ConsentStore\\microphone'
/**
 * The parser splits its input where a line begins with HKEY_, then reads the values line by line,
 * so an entry needs the line breaks it has here.
 */
const used = (key: string, start: string, stop: string) =>
  `${microphone}\\${key}\r\n    LastUsedTimeStart    REG_QWORD    ${start}\r\n    LastUsedTimeStop    REG_QWORD    ${stop}\r\n\r\n`

test('the registry tells who uses the microphone now', () => {
  // Chrome counts because it has a start and a stop of zero, and Zoom drops out with its later
  // stop. The game is in use but not among the known programs. The first entry has no times, and a
  // missing start is taken as 0.
  const output = [
    `${microphone}\r\n    Value    REG_SZ    Allow\r\n\r\n`,
    used('NonPackaged\\C:#Program Files#Google#Chrome#Application#chrome.exe', '0x1dcb3f6a1b2c3d4', '0x0'),
    used('NonPackaged\\C:#Program Files#Zoom#bin#Zoom.exe', '0x1dcb3f6a1b2c3d4', '0x1dcb3f6a1b2c3d5'),
    used('NonPackaged\\C:#Games#game.exe', '5', '0'),
    used('MSTeams_8wekyb3d8bbwe', '134102938475610293', '0'),
  ]
  expect(microphoneProcesses(output.join(''))).toEqual(new Set(['chrome', 'ms-teams']))
})

test('the power requests tell who is in a call', () => {
  // A reason belongs to the program on the line just above it, so only Edge is in a call. Chrome's
  // trailing space doesn't keep its path from matching.
  const output = [
    'DISPLAY:',
    '[PROCESS] \\Device\\HarddiskVolume3\\Edge\\msedge.exe',
    'WebRTC has active PeerConnections',
    '[PROCESS] \\Device\\HarddiskVolume3\\Chrome\\chrome.exe ',
    'Playing audio',
  ]
  expect(powerProcesses(output.join('\r\n'))).toEqual(new Set(['msedge']))
})

test.each([
  { audio: [], windows: [] },
  { audioComplete: true, audio: [{ pid: -1, capture: false, ancestors: [] }], windows: [] },
  { audioComplete: true, audio: [], windows: [{ windowId: 1, pid: 1, joined: 'yes' }] },
  null,
])('refuses what the native helper can’t mean: %o', (signals) => {
  expect(() => parseNativeSignals(JSON.stringify(signals))).toThrow('Invalid native meeting signals')
})

test('asks about at most twelve windows, and only those of meetings; without an answer nothing is known', async () => {
  const window = (id: number, title: string): OpenWindow => {
    return { id, title, processId: 1, executable: 'C:\\Zoom\\Zoom.exe', appName: '' }
  }
  const asked: string[][] = []
  const sample = await sampleWindowsMeeting({
    // The blank title goes first. Of the ids 0 to 13, 0 is refused because an id must be above
    // zero, and the limit of twelve then leaves 1 to 12.
    listWindows: async () => [
      { ...window(99, 'Letter'), executable: '', appName: 'Notepad.exe' },
      window(98, ' '),
      ...Array.from({ length: 14 }, (_, index) => window(index, 'Zoom Meeting')),
    ],
    async runTool(_file, args) {
      asked.push([...args])
      throw new Error('It is missing')
    },
    programs: { meetingSignals: 'signals', powercfg: 'powercfg', reg: 'reg' },
  })
  // There is one request only: powercfg and reg are run just when the helper has answered that its
  // list of sounds is incomplete.
  expect(asked).toEqual([Array.from({ length: 12 }, (_, index) => String(index + 1))])
  expect(sample.windows[0]).toMatchObject({ appName: 'notepad', windowTitle: 'Letter' })
  expect(sample.activity).toEqual({ native: null, power: null, microphone: null })
})
