import { listText } from '#common/list-text.ts'
import { getLocale, t } from '../texts.ts'
import type { CaptureStatus } from './equipment/capture-engine.ts'
import type { RecordingParts } from './recording-parts.ts'

/** Warns of what isn't captured, unless there is something worse to say. */
export function noteCaptureStatus({ state, controller }: RecordingParts, status: CaptureStatus) {
  const missing = [
    !status.microphone && t('Microphone'),
    !status.systemAudio && t('System Audio'),
    !status.video && t('Screen'),
  ].filter((name) => name !== false)
  const warning =
    missing.length > 0
      ? t('{{v0}}: Recording needs attention. Local files retained.', {
          v0: listText(missing, getLocale()),
        })
      : ''
  state.capturePermissionRequired = status.permissionDenied
  if (!controller.error || controller.error === state.captureWarning) controller.error = warning
  state.captureWarning = warning
}

/** What was recorded so far stays. The rest of the call is worth another countdown, unless its user had paused. */
export function noteUnexpectedStop({ state, controller, detection }: RecordingParts, error: Error) {
  if (controller.phase === 'recording') detection.detector.decision = 'open'
  state.following = { phase: 'none' }
  controller.interrupted(error)
}
