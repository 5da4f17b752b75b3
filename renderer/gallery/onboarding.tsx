import type { ReactElement } from 'react'
import type { RecordingAccess } from '#bridge/contract.ts'
import type { Api } from '#renderer/data/create-api.ts'
import type { OnboardingOptions } from '#renderer/settings/onboarding/create-onboarding.ts'
import { MeetingOnboarding } from '#renderer/settings/onboarding/meeting-onboarding.tsx'
import type { MeetingOnboardingState } from '#renderer/settings/onboarding/onboarding-state.ts'
import { RecordingPermissionsDialog } from '#renderer/settings/recording/recording-permissions-dialog.tsx'
import { WorkspaceSetup } from '#renderer/settings/workspace-setup.tsx'

const nothing = () => {}
const never = new Promise<never>(nothing)
const none: RecordingAccess = { microphone: false, systemAudio: false, video: false, supported: true }
const some = { ...none, microphone: true }
const enough = { ...some, systemAudio: true }

function permissionsDialog(answer: () => Promise<RecordingAccess>, resume = false) {
  return <RecordingPermissionsDialog resume={resume} onClose={nothing} bridge={{ recordingAccess: answer }} />
}

/** A service that knows one step, keeps those that follow, and has these calendars connected. */
function pretendedApi(record: MeetingOnboardingState, calendars: string[]) {
  const stored = { recording_method: 'desktop', ...record }
  const read: Record<string, () => unknown> = {
    '/meeting-onboarding': () => ({ ...stored, completed: false }),
    '/recording-preferences': () => ({}),
    '/calendar-accounts': () => ({
      items: calendars.map((service_slug) => ({ status: 'ACTIVE', service_slug })),
    }),
    '/config': () => ({}),
  }
  return (async (path: string, method = 'GET', change?: object) => {
    if (method === 'POST') return never
    Object.assign(stored, change)
    return read[path]?.()
  }) as Api
}

type Shown = MeetingOnboardingState & { calendars?: string[] }

function step(where: OnboardingOptions['where'], shown: Shown = {}, more: Partial<OnboardingOptions> = {}) {
  const { calendars = [], ...record } = shown
  const surroundings = {
    where,
    isWindows: false,
    api: pretendedApi(record, calendars),
    bridge: undefined,
    connectMeetingCalendar: async () => ({ url: 'https://calendar.example' }),
    openExternal: async () => {},
    ...more,
  }
  return <MeetingOnboarding owner="gallery" onDone={() => never} surroundings={surroundings} />
}

const allowing = (access: RecordingAccess) => ({ bridge: { recordingAccess: async () => access } })
const refuse = (text: string) => (() => Promise.reject(new Error(text))) as Api

export const onboardingScreens: Record<string, ReactElement> = {
  'onboarding-capture': step('desktop', { step: 'capture' }),
  'onboarding-capture-browser': step('browser', { step: 'capture' }),
  'onboarding-capture-phone': step('phone', { step: 'capture' }),
  'onboarding-automatic': step('desktop', { step: 'automatic' }),
  'onboarding-permissions': step('desktop', { step: 'permissions' }, allowing(some)),
  'onboarding-permissions-unsupported': step(
    'desktop',
    { step: 'permissions' },
    allowing({ ...none, supported: false }),
  ),
  'onboarding-calendar': step('desktop', { step: 'calendar' }),
  'onboarding-calendar-connected': step('phone', { step: 'calendar', calendars: ['googlecalendar'] }),
  'onboarding-install': step('browser', { step: 'automatic' }),
  'onboarding-install-windows': step('browser', { step: 'automatic' }, { isWindows: true }),
  'onboarding-loading-failed': step('browser', {}, { api: refuse('The backend took too long to respond.') }),
  'onboarding-workspace': <WorkspaceSetup onReady={nothing} api={(() => never) as Api} />,
  'onboarding-workspace-failed': (
    <WorkspaceSetup onReady={nothing} api={(async () => ({ status: 'failed' })) as unknown as Api} />
  ),
  'onboarding-permissions-dialog': permissionsDialog(async () => some),
  'onboarding-permissions-dialog-checking': permissionsDialog(() => never),
  'onboarding-permissions-dialog-failed': permissionsDialog(() =>
    Promise.reject(new Error('Capture helper failed')),
  ),
  'onboarding-permissions-dialog-resume': permissionsDialog(async () => enough, true),
  'onboarding-permissions-dialog-unsupported': permissionsDialog(async () => ({ ...none, supported: false })),
}
