import type { Meeting } from '#common/records/meeting.ts'
import { t } from '#renderer/data/texts.ts'

type Processing = Pick<Meeting, 'status' | 'processing_status' | 'processing_stage'>

const generating = ['queued', 'running', 'waiting']
const transcribing = ['queued', 'preparing', 'transcribing']

/** What the service is doing with a meeting; undefined when it does nothing. */
export function meetingProcessingPhase({ status = '', processing_status, processing_stage }: Processing) {
  if (status === 'uploading') return 'uploading'
  if (processing_status)
    return generating.includes(processing_status) && processing_stage !== 'ready' ? 'notes' : undefined
  return transcribing.includes(status) ? 'transcript' : undefined
}

export function processingMessage(meeting: Processing) {
  switch (meetingProcessingPhase(meeting)) {
    case 'uploading':
      return t('Uploading recording…')
    case 'transcript':
      return t('Generating transcript...')
    case 'notes':
      return t('Generating notes and actions...')
    default:
      return undefined
  }
}

/** Meetings that haven't been held, or were called off, aren't part of the library. */
export const isMeetingHistoryAvailable = ({ status = '' }: Pick<Meeting, 'status'>) =>
  !['scheduled', 'capturing', 'canceled'].includes(status)
