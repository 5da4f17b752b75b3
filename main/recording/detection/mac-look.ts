import type { RunTool } from '../../run-tool.ts'
import type { MeetingSignals } from '../equipment/meeting-detection.ts'
import type { LookForCalls } from './look-for-calls.ts'
import { activeCall, callStillActive, detectMeetingPlatform } from './mac-calls.ts'

const patience = 5_000

/** Looks for calls on a Mac: at its windows, and at what keeps it awake. */
export const createMacLook =
  ({
    runCaptureHelper,
    runTool,
    pmset = '/usr/bin/pmset',
  }: {
    runCaptureHelper: (command: 'meeting-windows') => Promise<unknown>
    runTool: RunTool
    pmset?: string
  }): LookForCalls =>
  async () => {
    const [seen, assertions] = await Promise.all([
      runCaptureHelper('meeting-windows').then(checkSignals),
      runTool(pmset, ['-g', 'assertions'], { patience }),
    ])
    const signals = { ...seen, assertions }
    const call = activeCall(signals)
    return {
      ...seen,
      activeCall: call,
      platform: call?.platform ?? detectMeetingPlatform(seen.windows, assertions),
      isStillActive: (call) => callStillActive(call, signals),
    }
  }

/** Another version of the helper must not look like a computer without calls. */
function checkSignals(answer: unknown): MeetingSignals {
  const { windows, microphoneName, audio, slackJoined, whatsappJoined, screenCaptureAllowed } =
    answer as Partial<MeetingSignals>
  if (!Array.isArray(windows)) throw new Error('The capture helper told of no windows.')
  return {
    windows,
    microphoneName,
    audio: audio ?? [],
    // Null, too, says that it can't tell.
    slackJoined: slackJoined ?? undefined,
    whatsappJoined: whatsappJoined ?? undefined,
    screenCaptureAllowed: screenCaptureAllowed === true,
  }
}
