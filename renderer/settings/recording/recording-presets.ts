import type { RecordingPreferences } from '#common/records/recording-preferences.ts'
import type { TextKey } from '#common/texts.ts'
import type { MeetingOnboardingState } from '../onboarding/onboarding-state.ts'

/** "invite" sends Tandelo into the meeting, "desktop" records on the user's computer. */
export type RecordingMethod = 'invite' | 'desktop'

/** One answer to a question about recording. Its texts are translated where they are shown. */
export type RecordingOption<Value> = { value: Value; title: TextKey; description: TextKey }

const notetaker: RecordingOption<RecordingMethod> = {
  value: 'invite',
  title: 'Tandelo joins',
  description: 'Tandelo joins meetings as a participant and records them. Works across desktop and mobile.',
}

const notetakerFree: RecordingOption<RecordingMethod> = {
  value: 'desktop',
  title: 'Record bot-free',
  description: "Meetings are captured using computer audio. Tandelo doesn't need to join as a participant.",
}

/** First stands what works where it is shown. */
export const mobileRecordingOptions = [notetaker, notetakerFree] as const
export const desktopRecordingOptions = [notetakerFree, notetaker] as const

const automaticOptions: readonly RecordingOption<boolean>[] = [
  {
    value: true,
    title: 'Yes, auto-record',
    description: 'Tandelo captures your meetings as soon as they start. No manual step needed.',
  },
  {
    value: false,
    title: 'No auto-recording',
    description: 'You choose which online meetings to record and which ones to skip.',
  },
]

/** Both methods have the same ones so far. */
export function automaticRecordingOptions(_method: RecordingMethod) {
  return automaticOptions
}

/** What bot-free recording means in a phone's browser. */
export const inPersonDescription: TextKey =
  'Record in-person meetings using your phone’s mic. Online meetings are not recorded.'

export const recordingControlInfo: TextKey = 'You can pause or cancel recordings anytime during meetings.'

/** What a connected calendar is good for. */
export function calendarConnectionDescription(automatic: boolean): TextKey {
  return automatic
    ? 'Let Tandelo know when to record scheduled meetings, and pull in useful event data like attendees.'
    : 'Let Tandelo improve your meeting notes with useful event data like attendees and agendas.'
}

/** What the first choice of a method and of automatic recording comes to. */
export function onboardingRecordingPreferences(recording_method: RecordingMethod, automatic = true) {
  return {
    recording_method,
    auto_record: automatic,
    auto_record_calendar: automatic,
    auto_detect_meetings: automatic,
  } satisfies RecordingPreferences
}

/** On a phone, choosing Tandelo is choosing that it comes by itself. What the computer detects stays as it was. */
export function mobileRecordingPreferences(method: string) {
  const invites = method === 'invite'
  return {
    recording_method: invites ? 'invite' : 'desktop',
    auto_record: invites,
    auto_record_calendar: invites,
  } satisfies RecordingPreferences
}

/** The method that the onboarding begins with. A phone can't record by itself, so Tandelo is its first choice. */
export function onboardingRecordingChoice(
  { step, recording_method, permissions_skipped, completed }: MeetingOnboardingState,
  phone: boolean,
): RecordingMethod {
  const isUndecided = step === 'capture' && !permissions_skipped && !completed
  return (phone && isUndecided) || recording_method === 'invite' ? 'invite' : 'desktop'
}
