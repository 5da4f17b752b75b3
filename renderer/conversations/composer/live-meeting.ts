import type { RecordingStateSnapshot } from '#bridge/contract.ts'
import type { LiveMeetingReference } from '#common/records/references.ts'
import { t } from '#renderer/data/texts.ts'

/** The meeting that this computer records and transcribes right now, if a bot can be asked about it. */
export function liveMeeting(recording: RecordingStateSnapshot | null): LiveMeetingReference | null {
  if (!recording?.live?.enabled || !['recording', 'paused'].includes(recording.phase)) return null
  const { live, title, detectedPlatform, platform } = recording
  return {
    kind: 'meeting',
    id: live.id,
    title: title || t('Meeting'),
    source: detectedPlatform || platform || 'desktop',
  }
}
