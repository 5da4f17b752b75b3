import type { DetectedCall, MeetingWindow } from '../equipment/meeting-detection.ts'
import { only, windowPlatform } from './meeting-windows.ts'

/** What the native helper on Windows sees. */
export type NativeMeetingSignals = {
  /** It could list every sound session of the system. */
  audioComplete: boolean
  /** Processes with sound, and those that started them. */
  audio: { pid: number; capture: boolean; ancestors: number[] }[]
  /** Whether the user has joined the meeting in the window; null when that can't be seen. */
  windows: { windowId: number; pid: number; joined: boolean | null }[]
}

/** What calls are recognised by on Windows. Whatever couldn't be read is null. */
export type WindowsActivity = {
  native: NativeMeetingSignals | null
  /** Apps that keep the computer awake for a call. */
  power: ReadonlySet<string> | null
  /** Apps that use the microphone. */
  microphone: ReadonlySet<string> | null
}

/** Whether the process, or one that it started, has sound. */
const audioFor = (processId: number, { native }: WindowsActivity) =>
  native?.audio.some(({ pid, ancestors }) => pid === processId || ancestors.includes(processId)) ?? false

const joinedWindow = (
  { windowId, processId }: Pick<DetectedCall, 'windowId' | 'processId'>,
  { native }: WindowsActivity,
) => native?.windows.find((window) => window.windowId === windowId && window.pid === processId)

/** The call that the user is in. With several at once there is none: nobody knows which one is meant. */
export function windowsActiveCall(
  windows: readonly MeetingWindow[],
  activity: WindowsActivity,
): DetectedCall | null {
  const { native, power, microphone } = activity
  const calls = windows.flatMap((window): DetectedCall[] => {
    const { appName, windowTitle, windowId, processId } = window
    const platform = windowPlatform(window)
    if (!platform || processId === undefined || !joinedWindow(window, activity)?.joined) return []
    const isInUse = microphone?.has(appName) || power?.has(appName)
    const isHeard = audioFor(processId, activity) || (native?.audioComplete === false && isInUse)
    if (!isHeard) return []
    return [
      { key: `${platform}:${processId}:${windowId}`, platform, appName, windowTitle, processId, windowId },
    ]
  })
  return only(calls) ?? null
}

/** Null when the computer doesn't tell. */
export function windowsCallStillActive(call: DetectedCall, activity: WindowsActivity): boolean | null {
  const { native } = activity
  if (!native || call.processId === undefined || call.windowId === undefined) return null
  const joined = joinedWindow(call, activity)?.joined
  if (typeof joined === 'boolean') return joined
  // Its window may stay open for long. Without a sound nobody talks there any more.
  return native.audioComplete && !audioFor(call.processId, activity) ? false : null
}
