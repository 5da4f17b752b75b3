import { memo, use } from 'react'
import type { ActionItem } from '#common/records/action-item.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { hasUnsavedDraft } from '#renderer/kit/editors/inline-drafts.ts'
import { NearView } from '#renderer/kit/list-group.tsx'
import type { ComposerReferences } from '../library/library-screen.ts'
import { meetings } from '../meetings.ts'
import { DesktopAction } from './desktop-action.tsx'
import { PhoneAction } from './phone-action.tsx'

export type ActionRowProps = {
  action: ActionItem
  /** The composer refers to it. */
  isReferenced: boolean
  onReference: ComposerReferences['toggle']
  /** It stands among its meeting's notes. */
  inMeeting?: boolean
  /** A link led to it. */
  isHighlighted?: boolean
  /** It has only its words as yet. */
  isFar?: boolean
  /** The keyboard comes back into the list here. */
  isLast?: boolean
  /** Jumps to the passage that it comes from. */
  onSeek?: (seconds: number) => void
}

/** Something to be done, from a meeting or written by hand. */
export const ActionRow = memo(function ActionRow(props: ActionRowProps) {
  useLocale()
  const isPhone = usePhoneLayout()
  const isFar = !use(NearView) && !props.isLast && !isUnsaved(props.action)
  return isPhone ? <PhoneAction {...props} isFar={isFar} /> : <DesktopAction {...props} isFar={isFar} />
})

/** What an outage or a reload left unsaved is saved by its own field. */
function isUnsaved(action: ActionItem) {
  const { draftKey } = meetings().actions
  return (['content', 'due_date', 'description'] as const).some((field) =>
    hasUnsavedDraft(draftKey(action, field)),
  )
}
