import { toast } from 'sonner'
import type { App } from '#renderer/app/app.ts'
import { endWith } from '#renderer/app/watch.ts'
import { ofType, watchEvents, watchUpdates } from '#renderer/data/events.ts'
import { t } from '#renderer/data/texts.ts'
import { createMeetingFailureAlerts } from './meeting-failure-alerts.ts'
import { createRecordingRemovalAlerts } from './recording-removal-alerts.ts'

/** Whether the desktop app's tray has to read its agenda again. */
const refreshesRecordingAgenda = ofType(
  'calendar',
  'connectors',
  'recording-preferences',
  'meetings',
  'recordings',
  'onboarding',
)

/** Tells of meetings that failed or were discarded, whichever screen is open, and keeps the tray's agenda fresh. */
export function followService({ account, desktop, showError }: App) {
  if (!account.id) return
  const failures = createMeetingFailureAlerts(account.api, () =>
    showError(t('Meeting processing failed, please try again.')),
  )
  const removals = createRecordingRemovalAlerts(account.api, () =>
    toast(t('No speech was detected in this meeting.')),
  )
  endWith(
    account.signal,
    watchEvents(failures.event),
    watchEvents(removals.event),
    failures.close,
    removals.close,
    watchUpdates(() => desktop?.refreshRecordingAgenda?.(), refreshesRecordingAgenda),
  )
}
