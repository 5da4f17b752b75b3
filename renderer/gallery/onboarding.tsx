import type { ReactElement } from 'react'
import type { RecordingAccess } from '#bridge/contract.ts'
import { RecordingPermissionsDialog } from '../settings/recording/recording-permissions-dialog.tsx'

const nothing = () => {}
const none: RecordingAccess = { microphone: false, systemAudio: false, video: false, supported: true }
const some = { ...none, microphone: true }
const enough = { ...some, systemAudio: true }

function permissionsDialog(answer: () => Promise<RecordingAccess>, resume = false) {
  return <RecordingPermissionsDialog resume={resume} onClose={nothing} bridge={{ recordingAccess: answer }} />
}

export const onboardingScreens: Record<string, ReactElement> = {
  'onboarding-permissions-dialog': permissionsDialog(async () => some),
  'onboarding-permissions-dialog-checking': permissionsDialog(() => new Promise(nothing)),
  'onboarding-permissions-dialog-failed': permissionsDialog(() =>
    Promise.reject(new Error('Capture helper failed')),
  ),
  'onboarding-permissions-dialog-resume': permissionsDialog(async () => enough, true),
  'onboarding-permissions-dialog-unsupported': permissionsDialog(async () => ({ ...none, supported: false })),
}
