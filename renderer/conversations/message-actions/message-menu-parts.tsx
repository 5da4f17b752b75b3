import { Copy, MoreHorizontal, Reply } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/shell/kit/loading-spinner.tsx'
import type { EmojiPickerProps } from '../emoji/emoji-picker.tsx'
import { reactions } from './reactions.ts'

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
    <div className="message-commands">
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

let EmojiPicker: ((props: EmojiPickerProps) => ReactNode) | undefined

/** The picker with all emoji, which comes with its data when it is first wanted. Offline that can fail. */
export function AllEmoji(props: EmojiPickerProps) {
  const [phase, setPhase] = useState<'loading' | 'loaded' | 'failed'>(EmojiPicker ? 'loaded' : 'loading')
  useEffect(() => {
    if (phase !== 'loading') return
    import('../emoji/emoji-picker.tsx').then(
      (loaded) => {
        EmojiPicker = loaded.EmojiPicker
        setPhase('loaded')
      },
      () => setPhase('failed'),
    )
  }, [phase])
  if (phase === 'failed') {
    return (
      <p className="error-line" role="alert">
        {t('Connection lost. Please try again.')}
      </p>
    )
  }
  return EmojiPicker ? <EmojiPicker {...props} /> : <LoadingSpinner label={t('Loading emoji')} />
}

export function focusFirstButton(menu: HTMLElement | null) {
  menu?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
}

/** Moves between all buttons of a menu, round and round, along either axis. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>) {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')]
  const at = buttons.findIndex((button) => button.matches(':focus'))
  const next = (at + 1) % buttons.length
  const previous = (Math.max(at, 0) - 1 + buttons.length) % buttons.length
  const targets: Record<string, number> = {
    ArrowRight: next,
    ArrowDown: next,
    ArrowLeft: previous,
    ArrowUp: previous,
    Home: 0,
    End: buttons.length - 1,
  }
  const target = targets[event.key]
  if (target === undefined) return
  event.preventDefault()
  buttons[target]?.focus()
}
