/*
 * Lays out one message as an article with its quoted reply, reactions, files, bubble and time, in
 * an order that depends on the sender. A live meeting's header is first split off a user's
 * message; the remaining text and the kind then decide whether there is a bubble at all. Actions
 * and files are prepared once and placed according to the sender. A message that is still local
 * gets no actions, and its files show their upload status.
 */
import { memo } from 'react'
import { splitLiveMeetingReference } from '#common/message-text/meeting-links.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { app } from '#renderer/app/app.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { MeetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import type { ShownAttachment } from '../attachments/attachment.ts'
import { AttachmentCards } from '../attachments/attachment-cards.tsx'
import { imagesOf, messageFiles } from '../attachments/message-files.ts'
import { useConversation, useUpdateMessage } from '../conversation/conversation-data.tsx'
import { conversations } from '../conversations.ts'
import { MessageActions } from '../message-actions/message-actions.tsx'
import { messageReactions } from '../message-actions/reactions.ts'
import { messageTime } from '../message-date.ts'
import { MessageBubble } from './message-bubble.tsx'
import { ReactionBadge } from './reaction-badge.tsx'
import { RepliedTo } from './replied-to.tsx'
import './message.css'

type MessageRowProps = {
  message: ChatMessage
  botId: string
  botName: string
  /** Of a question: the user's answer. */
  answer?: ChatMessage
  /** Text of the message that this one replies to. */
  repliedTo?: string
  /** The message has just arrived, on a phone. */
  isEntering: boolean
  /**
   * Even when true, a local message gets none.
   */
  hasActions: boolean
  /** Whether the phone ticks when the bot reacts. */
  feedbackEnabled: boolean
}

/** One message with all that stands on it. */
export const MessageRow = memo(function MessageRow({
  message,
  botId,
  botName,
  answer,
  repliedTo,
  isEntering,
  hasActions,
  feedbackEnabled,
}: MessageRowProps) {
  // Called for its subscription alone: `memo` would otherwise keep the old language's texts while
  // the props stay the same.
  useLocale()
  const { id, role, kind, created_at } = message
  const isUser = role === 'user'
  // Only a user's message is split. A bot's text passes through whole, even if it looks like such
  // a header.
  const { reference, content } = isUser
    ? splitLiveMeetingReference(message.content)
    : { reference: null, content: message.content }
  const reactions = messageReactions(message.data)
  // Whitespace counts as no text. A bot's message of kind `file` shows its files without its
  // content, while a user's keeps both.
  const hasText = content.trim() !== '' && !(kind === 'file' && !isUser)
  // These kinds need their bubble even without text, since it holds the choices, the card or the
  // result.
  const hasCard = ['question', 'connection', 'browser_handoff', 'result'].includes(kind)
  // Appears in just one place: beside the text of a user's message that has some, otherwise at the
  // start of the article.
  const actions = hasActions && <Actions message={message} botId={botId} />
  const items = messageFiles(message)
  // Stands above the text in a user's message and below it in a bot's.
  const files = items.length > 0 && <Files items={items} message={message} isUser={isUser} />
  // Conditions that fail leave false or null here, which `filter(Boolean)` drops before the names
  // are joined.
  const classes = ['message', role, kind === 'question' && 'question', reactions.emoji && 'has-reaction']

  return (
    <article
      id={`message-${id}`}
      aria-label={isUser ? t('Your message') : t('{{v0}} reply', { v0: botName })}
      className={[...classes, isEntering && 'message-enter'].filter(Boolean).join(' ')}
    >
      {!(isUser && hasText) && actions}
      {reference && (
        <p className="live-meeting-card">
          <MeetingPlatformIcon source={reference.source} />
          <button type="button" onClick={() => app().openReference(reference)}>
            {reference.title}
          </button>
        </p>
      )}
      {repliedTo !== undefined && <RepliedTo content={repliedTo} />}
      <ReactionBadge
        reaction={reactions.emoji}
        label={reactions.label}
        botReaction={message.data.bot_reaction?.emoji ?? null}
        feedbackEnabled={feedbackEnabled}
      />
      {isUser && files}
      {(hasText || hasCard) && (
        <div className="message-text">
          {isUser && hasText && actions}
          <MessageBubble message={message} content={content} botId={botId} answer={answer} />
        </div>
      )}
      {!isUser && files}
      <time className="message-time" dateTime={created_at}>
        {messageTime(created_at)}
      </time>
    </article>
  )
})

/** A message that the service doesn't have yet can't be reacted or replied to. */
function isLocal(message: ChatMessage) {
  // The key's presence decides, whatever its value.
  return 'outboxState' in message.data
}

function Actions({ message, botId }: { message: ChatMessage; botId: string }) {
  const updateMessage = useUpdateMessage()
  // Must stay below the hook, which has to run in every render.
  if (isLocal(message)) return null
  return (
    <MessageActions
      message={message}
      botId={botId}
      onReply={() => {
        // Starting a reply drops the live selection in the same update, before the composer is
        // focused.
        conversations().set({ liveSelection: null, reply: message })
        conversations().focusComposer()
      }}
      onUpdate={updateMessage}
      onError={app().fail}
    />
  )
}

type FilesProps = { items: ShownAttachment[]; message: ChatMessage; isUser: boolean }

function Files({ items, message, isUser }: FilesProps) {
  // The gallery is made from the visible messages, not just from this one, whose own files are in
  // `items`.
  const { visible } = useConversation()
  return (
    <AttachmentCards
      items={items}
      gallery={imagesOf(visible)}
      chat
      userChat={isUser}
      showUploadStatus={isLocal(message)}
    />
  )
}
