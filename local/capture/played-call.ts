import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import type { MeetingPlatform } from '#bridge/contract.ts'
import type { NativeMeetingSignals } from '#main/recording/detection/windows-calls.ts'
import type { OpenWindow } from '#main/recording/detection/windows-signals.ts'
import type { MeetingSignals } from '#main/recording/equipment/meeting-detection.ts'

/** A call that nobody makes. From this alone comes what every tool says that looks for calls. */
export type PlayedCall = {
  platform: MeetingPlatform
  /** The meeting's name, as its window shows it. */
  title: string
  /** In milliseconds since 1970. */
  start: number
  /** Missing while it goes on. */
  end?: number
}

type PlayedApp = {
  /** On a Mac. */
  name: string
  bundleId: string
  /** What it says there for as long as the computer must not sleep. */
  reason?: string
  /** Its program on Windows. */
  program: string
  /** Its window during a call. */
  window: (title: string) => string
  /** Its window at other times. */
  idleWindow: string
}

const chrome = {
  name: 'Google Chrome',
  bundleId: 'com.google.Chrome',
  program: 'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
}
export const apps: Record<MeetingPlatform, PlayedApp> = {
  google_meet: {
    ...chrome,
    reason: 'Blink Wake Lock',
    window: (title) => `Meet - ${title}`,
    idleWindow: 'New Tab',
  },
  zoom: {
    name: 'zoom.us',
    bundleId: 'us.zoom.xos',
    reason: 'Describe Activity Type',
    program: 'C:\\Program Files\\Zoom\\bin\\Zoom.exe',
    window: (title) => `Zoom Meeting - ${title}`,
    idleWindow: 'Zoom Workplace',
  },
  teams: {
    name: 'Microsoft Teams',
    bundleId: 'com.microsoft.teams2',
    reason: 'Microsoft Teams Call in progress',
    program: 'C:\\Program Files\\WindowsApps\\MSTeams_8wekyb3d8bbwe\\ms-teams.exe',
    window: (title) => `${title} | Microsoft Teams`,
    idleWindow: 'Calendar | Microsoft Teams',
  },
  slack: {
    name: 'Slack',
    bundleId: 'com.tinyspeck.slackmacgap',
    program: 'C:\\Program Files\\Slack\\slack.exe',
    window: (title) => `Huddle: ${title}`,
    idleWindow: 'general - Slack',
  },
  whatsapp: {
    name: 'WhatsApp',
    bundleId: 'net.whatsapp.WhatsApp',
    program: 'C:\\Program Files\\WhatsApp\\WhatsApp.exe',
    window: () => 'WhatsApp video call',
    idleWindow: 'WhatsApp',
  },
}

/** What a computer shows on which the call is made. Before and after it, the app is only open. */
export function showCall(call: PlayedCall | undefined, now = Date.now()) {
  const app = call && apps[call.platform]
  const isOn = call !== undefined && call.start <= now && (call.end === undefined || now < call.end)
  const windowTitle = call && app ? (isOn ? app.window(call.title) : app.idleWindow) : ''
  const isIn = (platform: MeetingPlatform) => isOn && call.platform === platform
  /** Every app has a process and a window of its own, so that one call can follow another at once. */
  const place = call ? Object.keys(apps).indexOf(call.platform) : 0
  const windowId = 4711 + place
  const processId = 815 + 10 * place

  return {
    isOn,
    /** The answer of a Mac's capture helper to "meeting-windows". */
    meetingWindows: (): MeetingSignals => ({
      windows: app ? [{ appName: app.name, windowTitle, windowId, processId, bundleId: app.bundleId }] : [],
      microphoneName: 'Pretended microphone',
      audio: app && isOn ? [{ bundleId: app.bundleId, input: true, output: true }] : [],
      slackJoined: isIn('slack'),
      whatsappJoined: isIn('whatsapp'),
      screenCaptureAllowed: true,
    }),
    /** `pmset -g assertions` */
    powerAssertions() {
      const owner = call?.platform === 'teams' ? 'MSTeams' : app?.name
      const line = `   pid ${processId}(${owner}): [0x0001] 00:00:07 NoDisplaySleepAssertion named: "${app?.reason}"`
      return ['Listed by owning process:', ...(isOn && app?.reason ? [line] : []), ''].join('\n')
    },
    /** The windows that Windows lists. */
    openWindows: (): OpenWindow[] =>
      app
        ? [{ id: windowId, title: windowTitle, processId, executable: app.program, appName: app.name }]
        : [],
    /** The answer of the native helper on Windows. */
    nativeSignals: (windowIds: readonly number[]): NativeMeetingSignals => ({
      audioComplete: true,
      audio: isOn ? [{ pid: processId + 1, capture: true, ancestors: [processId] }] : [],
      windows: windowIds.map((id) => ({ windowId: id, pid: processId, joined: isOn })),
    }),
    /** `powercfg /requests` */
    powerRequests: () =>
      [
        'DISPLAY:',
        ...(app && isOn
          ? [`[PROCESS] \\Device\\HarddiskVolume3${app.program.slice(2)}`, 'Call in progress']
          : ['None.']),
        '',
      ].join('\r\n'),
    /** `reg query …\microphone /s` */
    microphoneUse: () =>
      [
        `HKEY_CURRENT_USER\\Software\\ConsentStore\\microphone\\NonPackaged\\${app?.program.replaceAll('\\', '#')}`,
        '    LastUsedTimeStart    REG_QWORD    0x1dcb3f6a1b2c3d4',
        `    LastUsedTimeStop    REG_QWORD    ${isOn ? '0x0' : '0x1dcb3f6a9b2c3d4'}`,
        '',
      ].join('\r\n'),
  }
}

/** What one of the system's tools prints about it. */
export function answerAsTool(tool: string, args: readonly string[], shown: ReturnType<typeof showCall>) {
  const answers: Record<string, () => unknown> = {
    pmset: shown.powerAssertions,
    'powercfg.exe': shown.powerRequests,
    'reg.exe': shown.microphoneUse,
    'meeting-signals.exe': () => shown.nativeSignals(args.map(Number)),
    'list-windows': shown.openWindows,
  }
  const answer = answers[tool]?.()
  if (answer === undefined) throw new Error(`There is no pretended ${tool}.`)
  return typeof answer === 'string' ? answer : JSON.stringify(answer)
}

/** Undefined while there is none. The tools, which are programs of their own, hear of it through a file. */
export function readPlayedCall(): PlayedCall | undefined {
  const file = process.env.TANDELO_PLAYED_CALL
  if (!file) return undefined
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

/** Begins the call, changes it, or takes it away. */
export function writePlayedCall(file: string, call: PlayedCall | undefined) {
  if (!call) return rmSync(file, { force: true })
  // A tool may be reading it.
  writeFileSync(`${file}.new`, JSON.stringify(call))
  renameSync(`${file}.new`, file)
}
