import type { ActionItem } from '#common/records/action-item.ts'

export type ActionRowProps = {
  action: ActionItem
  /** It stands among its meeting's notes. */
  inMeeting?: boolean
  /** A link led to it. */
  isHighlighted?: boolean
  /** Jumps to the passage that it comes from. */
  onSeek?: (seconds: number) => void
}

/** Something to be done, from a meeting or written by hand. */
export function ActionRow({ action }: ActionRowProps) {
  return <li data-action-id={action.id}>{action.content}</li>
}
