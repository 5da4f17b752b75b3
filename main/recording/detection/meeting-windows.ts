import type { MeetingPlatform } from '#bridge/contract.ts'
import type { DetectedCall, MeetingWindow } from '../equipment/meeting-detection.ts'

/** What tells whose window it is. */
type TitledWindow = Pick<MeetingWindow, 'appName' | 'windowTitle' | 'bundleId'>

const browser = /chrome|safari|firefox|arc|microsoft edge|msedge|brave|chromium/i
const teamsApp = /^(microsoft teams|microsoft teams \(work or school\)|msteams|ms-teams|teams)$/i
const zoomApp = /^zoom(\.us)?$/i

const whatsappCall = /whatsapp (voice|video) call/i
const whatsappPage = /^(\(\d+\) *)?whatsapp( call)?(\s*🔊)?$/iu
const huddle = /\bhuddle\b/i
const meetPage = /meet\.google\.com|- google meet$|^meet - ./i
const zoomMeeting = /zoom meeting|meeting id:/i
const teamsMeeting = /^(meeting with |meeting \||call with)|\| meeting \|/i

/** Titles that tell of a meeting and not only of the app. Google Meet's don't. */
const meetingTitles: Partial<Record<MeetingPlatform, RegExp>> = {
  slack: huddle,
  whatsapp: whatsappCall,
  zoom: zoomMeeting,
  teams: teamsMeeting,
}

const teamsNavigation =
  /^(window|microsoft teams|microsoft teams \(work or school\)|teams|chat|calendar|activity|calls|files|onedrive|settings|home)(\s*\|.*)?$/i
const navigation = /^((chat|calendar)( \| microsoft teams)?|microsoft teams|teams|zoom|zoom workplace|home)$/i

export const isBrowser = (appName: string) => browser.test(appName)

/** Whose meetings the window can show. Zoom's and Teams' own apps count with every window. */
export function windowPlatform({
  appName,
  windowTitle,
  bundleId,
}: TitledWindow): MeetingPlatform | undefined {
  if (bundleId === 'net.whatsapp.WhatsApp' || /whatsapp/i.test(appName))
    return whatsappCall.test(windowTitle) ? 'whatsapp' : undefined
  if (bundleId === 'com.tinyspeck.slackmacgap' || /^slack$/i.test(appName))
    return huddle.test(windowTitle) ? 'slack' : undefined
  if (bundleId === 'us.zoom.xos' || zoomApp.test(appName)) return 'zoom'
  if (bundleId === 'com.microsoft.teams' || bundleId === 'com.microsoft.teams2' || teamsApp.test(appName))
    return 'teams'
  if (!isBrowser(appName)) return undefined
  if (whatsappPage.test(windowTitle.trim())) return 'whatsapp'
  if (meetPage.test(windowTitle)) return 'google_meet'
  if (zoomMeeting.test(windowTitle)) return 'zoom'
  if (teamsMeeting.test(windowTitle)) return 'teams'
  return undefined
}

/** Whether a browser shows a meeting's page in another window than before: its tab was dragged there. */
export const isMovedPage = (known: DetectedCall, seen: DetectedCall) =>
  seen.platform === 'google_meet' &&
  known.platform === seen.platform &&
  known.processId === seen.processId &&
  known.windowTitle === seen.windowTitle

/** A window of Teams' own app. */
export const isNativeTeamsWindow = (window: TitledWindow) =>
  !isBrowser(window.appName) && windowPlatform(window) === 'teams'

/** The one window of Teams' own app that shows a meeting, not the rest of Teams. */
export const nativeTeamsMeetingWindow = (windows: readonly MeetingWindow[]) =>
  only(
    windows.filter((window) => {
      const title = window.windowTitle.trim()
      return isNativeTeamsWindow(window) && title && !teamsNavigation.test(title)
    }),
  )

/** The window that shows the call, when there is no doubt about it. */
export function detectedWindow(call: DetectedCall, windows: readonly MeetingWindow[]) {
  const candidates = windows.filter(
    (window) =>
      window.appName === call.appName &&
      Number.isInteger(window.windowId) &&
      window.windowId > 0 &&
      windowPlatform(window) === call.platform,
  )
  if (isNativeTeamsWindow(call)) return nativeTeamsMeetingWindow(candidates)
  const meetings = candidates.filter(({ windowTitle }) => !navigation.test(windowTitle.trim()))
  return (
    only(meetings.filter(({ windowTitle }) => windowTitle === call.windowTitle)) ??
    only(meetings.filter(({ windowTitle }) => meetingTitles[call.platform]?.test(windowTitle)))
  )
}

/** The list's one element; undefined when it has none or several. */
export const only = <Item>(items: readonly Item[]) => (items.length === 1 ? items[0] : undefined)
