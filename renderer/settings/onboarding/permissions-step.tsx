/*
 * Shows which recording permissions the computer has given, and lets the user ask for them.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import { RecordingPermissionRows } from '../recording/recording-permission-rows.tsx'
import type { Onboarding } from './create-onboarding.ts'

/** What the computer has to allow. The user may go on without it. */
export function PermissionsStep({ onboarding: { access, operations } }: { onboarding: Onboarding }) {
  const { access: allowed } = useStore(access.store)
  const { busy } = useStore(operations.store)
  // Watching lasts as long as the step is mounted: what watch() returns goes to React as the
  // effect's cleanup.
  useEffect(() => access.watch(), [access])
  return (
    <>
      <h1 tabIndex={-1}>{t('Set up Tandelo on your computer')}</h1>
      <p className="lead">
        {t("Let Tandelo capture your meetings using your computer's audio and screen recording.")}
      </p>
      <RecordingPermissionRows access={allowed} busy={busy} onRequest={access.request} />
    </>
  )
}
