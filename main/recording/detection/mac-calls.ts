import type { MeetingPlatform } from '#bridge/contract.ts'
import type { DetectedCall, MeetingSignals, MeetingWindow } from '../equipment/meeting-detection.ts'
import {
  isBrowser,
  isNativeTeamsWindow,
  nativeTeamsMeetingWindow,
  only,
  windowPlatform,
} from './meeting-windows.ts'
import {
  browserHasWebRTC,
  browserIsInCall,
  isChromiumFamily,
  isTeamsInCall,
  isZoomInCall,
  type PowerAssertions,
} from './power-assertions.ts'

/** What calls are recognised by on a Mac. */
export type MacSignals = Pick<MeetingSignals, 'windows' | 'slackJoined' | 'whatsappJoined'> &
  Partial<Pick<MeetingSignals, 'audio'>> & { assertions: PowerAssertions }

/** A looser look than at windows: here the app is known to show a meeting. */
const callBrowser = /chrome|safari|firefox|arc|edge|brave|chromium/i
const slackBundle = /^com\.tinyspeck\.slackmacgap(\.|$)/

/** Whose meeting the selected window shows; without one, whose the computer is in. */
export function detectMeetingPlatform(
  windows: readonly MeetingWindow[],
  assertions: PowerAssertions,
  selected?: MeetingWindow,
): MeetingPlatform | undefined {
  if (selected) return windowPlatform(selected)
  const platforms = new Set<MeetingPlatform>()
  if (isTeamsInCall(assertions)) platforms.add('teams')
  if (isZoomInCall(assertions)) platforms.add('zoom')
  for (const window of windows) {
    const platform = isBrowser(window.appName) ? windowPlatform(window) : undefined
    if (platform && browserIsInCall(platform, window.appName, assertions)) platforms.add(platform)
  }
  return only([...platforms])
}

/** For helpers that don't tell by themselves. */
function isSlackTalking({ audio = [] }: MacSignals) {
  const slack = audio.filter(({ bundleId }) => slackBundle.test(bundleId))
  return slack.some(({ input }) => input) && slack.some(({ output }) => output)
}

/** Whether a call of that platform goes on in the app. */
function isInCall(platform: MeetingPlatform, appName: string, signals: MacSignals) {
  const { assertions, whatsappJoined } = signals
  if (platform === 'slack') return isSlackTalking(signals)
  if (callBrowser.test(appName)) return browserIsInCall(platform, appName, assertions)
  if (platform === 'whatsapp') return whatsappJoined === true
  if (platform === 'teams') return isTeamsInCall(assertions)
  return platform === 'zoom' && isZoomInCall(assertions)
}

function callsIn(signals: MacSignals): DetectedCall[] {
  const { windows, assertions, slackJoined } = signals
  const calls: DetectedCall[] = []
  if (slackJoined) {
    const window = only(windows.filter((each) => windowPlatform(each) === 'slack'))
    const { appName, windowTitle } = window ?? { appName: 'Slack', windowTitle: 'Huddle' }
    calls.push({ key: 'slack:Slack', platform: 'slack', appName, windowTitle })
  }
  for (const window of windows) {
    const { appName, windowTitle } = window
    const platform = windowPlatform(window)
    if (!platform || (platform === 'slack' && slackJoined !== undefined)) continue
    if (!isInCall(platform, appName, signals)) continue
    const kind = /whatsapp video call/i.test(windowTitle) ? 'video' : 'voice'
    calls.push({
      key: `${platform}:${appName}`,
      platform,
      appName,
      windowTitle,
      ...(platform === 'whatsapp' && !callBrowser.test(appName) && { kind }),
    })
  }
  if (isTeamsInCall(assertions) && !calls.some(({ platform }) => platform === 'teams')) {
    const appName = 'Microsoft Teams'
    calls.push({ key: `teams:${appName}`, platform: 'teams', appName, windowTitle: '' })
  }
  return calls
}

/** The call that the user is in. With several at once there is none: nobody knows which one is meant. */
export function activeCall(signals: MacSignals): DetectedCall | null {
  const [call, ...others] = callsIn(signals)
  if (!call || others.some(({ key }) => key !== call.key)) return null
  if (!isNativeTeamsWindow(call)) return call
  const window = nativeTeamsMeetingWindow(signals.windows.filter(({ appName }) => appName === call.appName))
  return { ...call, windowTitle: window?.windowTitle ?? '', windowId: window?.windowId }
}

/** Null when the computer doesn't tell. */
export function callStillActive(
  { key, platform, appName }: DetectedCall,
  signals: MacSignals,
): boolean | null {
  const { windows, assertions, whatsappJoined } = signals
  if (platform === 'whatsapp' && !callBrowser.test(appName)) return whatsappJoined ?? null
  if (platform === 'slack') {
    // By itself: another app's call doesn't end this one.
    const slack = windows.filter((window) => windowPlatform(window) === 'slack')
    return activeCall({ ...signals, windows: slack, assertions: '' })?.key === key
  }
  if (platform === 'google_meet' && isChromiumFamily(appName) && browserHasWebRTC(appName, assertions))
    return true
  return isInCall(platform, appName, signals)
}
