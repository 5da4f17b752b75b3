import { Copy, MoreHorizontal, Reply } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { focusFirstItem, moveByKey } from '#renderer/kit/menu-keys.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import type { EmojiPickerProps } from '../emoji/emoji-picker.tsx'
import { reactions } from './reactions.ts'
import '#renderer/kit/menu-entries.css'

/** What the desktop's popup and the phone's focus menu have in common. */
export type MessageMenuProps = {
  /** The one that the user has given. */
  reaction?: string | null
  /** A reaction is on its way to the service. */
  saving: boolean
  onReact: (emoji: string) => void
  onReply: () => void
  onCopy: () => void
  onClose: () => void
}

type ReactionRowProps = Pick<MessageMenuProps, 'reaction' | 'saving' | 'onReact'> & { onMore: () => void }

export function ReactionRow({ reaction, saving, onReact, onMore }: ReactionRowProps) {
  return (
    <div className="reaction-row">
      {reactions.map((emoji) => (
        <button
          key={emoji}
          type="button"
          className="emoji"
          aria-label={t('React with {{v0}}', { v0: emoji })}
          aria-pressed={emoji === reaction}
          disabled={saving}
          onClick={() => onReact(emoji)}
        >
          {emoji}
        </button>
      ))}
      <button type="button" title={t('More emoji')} aria-label={t('More emoji')} onClick={onMore}>
        <MoreHorizontal aria-hidden />
      </button>
    </div>
  )
}

export function MessageCommands({ onReply, onCopy }: Pick<MessageMenuProps, 'onReply' | 'onCopy'>) {
  return (
    <div className="message-commands menu-entries">
      <button type="button" onClick={onReply}>
        <Reply aria-hidden />
        {t('Reply')}
      </button>
      <button type="button" onClick={onCopy}>
        <Copy aria-hidden />
        {t('Copy')}
      </button>
    </div>
  )
}

const emojiPicker = codeOnDemand(() => import('../emoji/emoji-picker.tsx'))

/** The picker with all emoji, which comes with its data when it is first wanted. */
export function AllEmoji(props: EmojiPickerProps) {
  return (
    <OnDemand code={emojiPicker} waiting={<LoadingSpinner label={t('Loading emoji')} />}>
      {({ EmojiPicker }) => <EmojiPicker {...props} />}
    </OnDemand>
  )
}

const buttons = 'button:enabled'

export const focusFirstButton = (menu: Element | null) => focusFirstItem(menu, buttons)

/** Moves between all buttons of a menu along either axis. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>) {
  const sideways: Record<string, string> = { ArrowRight: 'ArrowDown', ArrowLeft: 'ArrowUp' }
  if (moveByKey(event.currentTarget, sideways[event.key] ?? event.key, buttons)) event.preventDefault()
}
