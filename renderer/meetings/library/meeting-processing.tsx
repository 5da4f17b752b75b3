import type { Meeting } from '#common/records/meeting.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { processingMessage } from '../rules/meeting-state.ts'

/** What the service is doing with a meeting, if anything. */
export function MeetingProcessing({ meeting }: { meeting: Meeting }) {
  useLocale()
  const text = processingMessage(meeting)
  if (!text) return null
  return (
    <span className="meeting-processing" role="status" title={text}>
      <i aria-hidden />
      <span>{text}</span>
    </span>
  )
}
