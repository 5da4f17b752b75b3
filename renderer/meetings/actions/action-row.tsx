import { memo } from 'react'
import type { ActionItem } from '#common/records/action-item.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { useLocale } from '#renderer/data/texts.ts'
import type { ComposerReferences } from '../library/library-screen.ts'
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
  /** Jumps to the passage that it comes from. */
  onSeek?: (seconds: number) => void
}

/** Something to be done, from a meeting or written by hand. */
export const ActionRow = memo(function ActionRow(props: ActionRowProps) {
  useLocale()
  const isPhone = usePhoneLayout()
  return isPhone ? <PhoneAction {...props} /> : <DesktopAction {...props} />
})
