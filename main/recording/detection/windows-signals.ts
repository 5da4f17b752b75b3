import type { RunTool } from '../../run-tool.ts'
import { t } from '../../texts.ts'
import type { MeetingWindow } from '../equipment/meeting-detection.ts'
import type { LookForCalls } from './look-for-calls.ts'
import { windowPlatform } from './meeting-windows.ts'
import {
  type NativeMeetingSignals,
  type WindowsActivity,
  windowsActiveCall,
  windowsCallStillActive,
} from './windows-calls.ts'

/** A window as Windows lists it. */
export type OpenWindow = {
  id: number
  title: string
  processId: number
  /** The path or the name of its program; empty when Windows doesn't tell. */
  executable: string
  appName: string
}

type WindowsTools = {
  listWindows: () => Promise<OpenWindow[]>
  runTool: RunTool
  /** The programs' paths. */
  programs: { meetingSignals: string; powercfg: string; reg: string }
}

type WindowsSample = {
  windows: MeetingWindow[]
  activity: WindowsActivity
  screenCaptureAllowed: true
}

const limits = { patience: 5_000, longestOutput: 2 * 1024 * 1024 }
const mostWindows = 12
const microphoneKey =
  'HKCU\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone'

/** Programs whose use of power and microphone speaks for a call. */
const known = new Set([
  'chrome',
  'msedge',
  'brave',
  'firefox',
  'chromium',
  'zoom',
  'teams',
  'ms-teams',
  'slack',
])

/** "C:\Program Files\Zoom\bin\Zoom.exe" is "zoom". The registry writes "#" for "\". */
const programName = (path: string) =>
  path
    .replaceAll('#', '\\')
    .replace(/^.*[\\/]/, '')
    .replace(/\.exe$/i, '')
    .toLowerCase()

/** What Windows shows at one moment. Rejects only when the windows can't be listed. */
export async function sampleWindowsMeeting({
  listWindows,
  runTool,
  programs,
}: WindowsTools): Promise<WindowsSample> {
  const windows = (await listWindows())
    .filter(({ title }) => title.trim())
    .map(({ id, title, processId, executable, appName }) => ({
      appName: programName(executable || appName),
      windowTitle: title,
      windowId: id,
      processId,
    }))
  const candidates = windows
    .filter(
      (window) => Number.isSafeInteger(window.windowId) && window.windowId > 0 && windowPlatform(window),
    )
    .slice(0, mostWindows)

  const run = (program: string, args: string[]) => runTool(program, args, limits)
  const native = await run(
    programs.meetingSignals,
    candidates.map(({ windowId }) => String(windowId)),
  )
    .then(parseNativeSignals)
    .catch(() => null)
  // Only where the helper can't see every sound do these make up for it.
  const [power, microphone] =
    native?.audioComplete === false
      ? await Promise.all([
          run(programs.powercfg, ['/requests']).then(powerProcesses, () => null),
          run(programs.reg, ['query', microphoneKey, '/s']).then(microphoneProcesses, () => null),
        ])
      : [null, null]
  return { windows, activity: { native, power, microphone }, screenCaptureAllowed: true }
}

export const createWindowsLook =
  (tools: WindowsTools): LookForCalls =>
  async () => {
    const { windows, activity, screenCaptureAllowed } = await sampleWindowsMeeting(tools)
    return {
      windows,
      screenCaptureAllowed,
      activeCall: windowsActiveCall(windows, activity),
      isStillActive: (call) => windowsCallStillActive(call, activity),
    }
  }

const isId = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0

export function parseNativeSignals(output: string): NativeMeetingSignals {
  const signals = JSON.parse(output) as NativeMeetingSignals | null
  const isValid =
    typeof signals?.audioComplete === 'boolean' &&
    Array.isArray(signals.audio) &&
    Array.isArray(signals.windows) &&
    signals.audio.every(
      (session) =>
        isId(session?.pid) &&
        typeof session.capture === 'boolean' &&
        Array.isArray(session.ancestors) &&
        session.ancestors.every(isId),
    ) &&
    signals.windows.every(
      (window) =>
        isId(window?.windowId) &&
        isId(window.pid) &&
        (window.joined === null || typeof window.joined === 'boolean'),
    )
  if (!isValid) throw new Error(t('Invalid native meeting signals'))
  return signals
}

/** Which programs keep the computer awake for a call, as `powercfg /requests` lists them. */
export function powerProcesses(output: string) {
  const lines = output.split(/\r?\n/)
  const names = lines.flatMap((line, index) => {
    const path = /\\[^\\]+\.exe\s*$/i.exec(line)?.[0].trimEnd()
    const isCall = /WebRTC has active PeerConnections|call in progress/i.test(lines[index + 1] ?? '')
    return path && isCall ? programName(path) : []
  })
  return new Set(names.filter((name) => known.has(name)))
}

/** Which programs use the microphone: those that have begun and not stopped, as the registry tells. */
export function microphoneProcesses(output: string) {
  const names = output.split(/^\s*(?=HKEY_)/im).flatMap((entry) => {
    const [key = '', ...values] = entry.split(/\r?\n/)
    const path = key.trim()
    const name = /\\MSTeams_8wekyb3d8bbwe$/i.test(path) ? 'ms-teams' : programName(path)
    const time = (which: 'Start' | 'Stop') => {
      const pattern = new RegExp(`LastUsedTime${which}\\s+REG_QWORD\\s+(0x[\\da-f]+|\\d+)\\s*$`, 'i')
      const value = values.map((line) => pattern.exec(line)?.[1]).findLast(Boolean)
      // More than a number can hold.
      return value === undefined ? undefined : BigInt(value)
    }
    const hasBegun = (time('Start') ?? 0n) > 0n
    return hasBegun && time('Stop') === 0n ? name : []
  })
  return new Set(names.filter((name) => known.has(name)))
}
