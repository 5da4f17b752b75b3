import type { MeetingPlatform } from '#bridge/contract.ts'

/**
 * What apps say when they ask a Mac to stay awake, as `pmset -g assertions` lists it: a line each, with the app and its
 * reason. Nothing else tells so cheaply that a browser is in a call.
 */
export type PowerAssertions = string

const webRTC = 'WebRTC has active PeerConnections'
const media = [webRTC, 'audio-playing', 'video-playing', 'WebKit Media Playback']
const chromiumFamily = /chrome|arc|edge|brave|chromium/i

const hasLine = (assertions: PowerAssertions, app: string, reasons: readonly string[]) =>
  assertions
    .toLowerCase()
    .split('\n')
    .some(
      (line) =>
        line.includes(app.toLowerCase()) && reasons.some((reason) => line.includes(reason.toLowerCase())),
    )

export const isTeamsInCall = (assertions: PowerAssertions) =>
  hasLine(assertions, 'MSTeams', ['Microsoft Teams Call in progress'])

export const isZoomInCall = (assertions: PowerAssertions) =>
  hasLine(assertions, 'zoom.us', ['Describe Activity Type'])

export const browserHasWebRTC = (appName: string, assertions: PowerAssertions) =>
  hasLine(assertions, appName, [webRTC])

export const isChromiumFamily = (appName: string) => chromiumFamily.test(appName)

/** Whether the browser does what it does during a call of that platform. */
export function browserIsInCall(platform: MeetingPlatform, appName: string, assertions: PowerAssertions) {
  if (platform === 'whatsapp') return browserHasWebRTC(appName, assertions)
  // Its other pages play sound and video, too; only a meeting keeps the screen on.
  if (platform === 'google_meet' && isChromiumFamily(appName))
    return hasLine(assertions, appName, ['Blink Wake Lock'])
  return hasLine(assertions, appName, media)
}
