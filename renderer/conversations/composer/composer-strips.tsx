/*
 * Draws the strips above the composer's text from two fields of the conversations store, the live
 * meeting selection and the reply. Each value passes through useReplyPreview, which holds its last
 * look briefly after the field is cleared. A strip therefore goes on rendering as closing while
 * its field is already null. Cancelling clears the field, and the preview then runs out by itself.
 */
import { X } from 'lucide-react'
import type { Bot } from '#common/records/bot.ts'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { MeetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import { conversations, useConversations } from '../conversations.ts'
import { ReplyPreview } from '../references/reply-preview.tsx'
import { useReplyPreview } from './use-reply-preview.ts'

/** What the next message is about: a meeting in progress, or the message that it replies to. */
export function ComposerStrips({ bot }: { bot: Bot }) {
  const selection = useConversations(({ liveSelection }) => liveSelection)
  const reply = useConversations((state) => state.reply)
  // A selection made for another bot counts as null here, so its meeting doesn't show above this
  // bot's composer.
  const live = selection?.bot === bot.id ? selection.reference : null
  const livePreview = useReplyPreview(live, bot.id)
  const replyPreview = useReplyPreview(reply, bot.id)

  function cancel(change: { liveSelection: null } | { reply: null }) {
    conversations().set(change)
    conversations().focusComposer()
  }

  return (
    <>
      {livePreview && (
        <Strip isClosing={!live} onCancel={() => cancel({ liveSelection: null })}>
          <MeetingPlatformIcon source={livePreview.source} />
          <span>{livePreview.title}</span>
        </Strip>
      )}
      {replyPreview && (
        <Strip isClosing={!reply} onCancel={() => cancel({ reply: null })}>
          <strong>{t('Replying')}</strong>
          <span>
            <ReplyPreview content={replyPreview.content} />
          </span>
        </Strip>
      )}
    </>
  )
}

type StripProps = { isClosing: boolean; onCancel: () => void; children: React.ReactNode }

/**
 * A closing strip is still in the page, so `inert` and `aria-hidden` keep it from being clicked,
 * focused or read out during that time.
 */
function Strip({ isClosing, onCancel, children }: StripProps) {
  return (
    <div
      className={isClosing ? 'reply-slot reply-slot-closing' : 'reply-slot'}
      aria-hidden={isClosing}
      inert={isClosing}
    >
      {children}
      <IconButton className="small" title={t('Cancel reply')} onClick={onCancel}>
        <X aria-hidden />
      </IconButton>
    </div>
  )
}
