import { SquareCheck } from 'lucide-react'
import type { Reference } from '#common/records/references.ts'
import { MeetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import './reference-chip.css'

/** The inside of a chip (class `reference-chip`), in messages and in the field they are written in. */
export function ReferenceContent({
  reference: { kind, title, source },
}: {
  reference: Pick<Reference, 'kind' | 'title'> & Partial<Reference>
}) {
  if (kind === 'bot') return <span className="title">{`@${title}`}</span>
  return (
    <>
      {kind === 'action-item' ? (
        <SquareCheck size={14} aria-hidden />
      ) : (
        <MeetingPlatformIcon source={source} />
      )}
      <span className="title">{title}</span>
    </>
  )
}
