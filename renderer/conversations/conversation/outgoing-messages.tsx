import { useSyncExternalStore } from 'react'
import { MAX_ATTACHMENT_BYTES } from '#renderer/conversations/attachments/attachment.ts'
import { AttachmentCards } from '#renderer/conversations/attachments/attachment-cards.tsx'
import type { OutgoingAttachmentMessage } from '#renderer/conversations/attachments/attachment-drafts.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { joinLines } from '#renderer/conversations/join-lines.ts'
import { messageOutbox } from '#renderer/data/outbox.ts'
import { t } from '#renderer/data/texts.ts'
import { useConversation } from './conversation-data.tsx'
import { RepliedTo } from './replied-to.tsx'
import './message.css'

/** Messages with files that aren't in the outbox yet. */
export function OutgoingMessages({ bot }: { bot: string }) {
  const { messages } = useConversation()
  const deliveries = useSyncExternalStore(messageOutbox.subscribe, messageOutbox.getSnapshot)
  const { attachments } = conversations()
  const { outgoing } = useSyncExternalStore(attachments.subscribe, attachments.getSnapshot)
  return outgoing
    .filter((message) => message.bot === bot)
    .filter(({ id }) => !deliveries.some((entry) => entry.id === id))
    .filter(({ id }) => !messages.some(({ request_id }) => request_id === id))
    .map((message) => (
      <div key={message.id} className="transcript-row new-turn">
        <OutgoingMessage message={message} />
      </div>
    ))
}

function OutgoingMessage({ message }: { message: OutgoingAttachmentMessage }) {
  const { messages } = useConversation()
  const { id, bot, text, files, reply, status, error } = message
  const { attachments, set, focusComposer } = conversations()
  const replied = messages.find((one) => one.id === reply)

  function edit() {
    if (!attachments.edit(message)) return
    set(({ drafts }) => ({
      drafts: { ...drafts, [bot]: joinLines(text, drafts[bot]) },
      reply: replied ?? null,
    }))
    focusComposer()
  }

  return (
    <article id={`message-${id}`} className="message user">
      {replied && <RepliedTo content={replied.content} />}
      <AttachmentCards items={files} chat userChat showUploadStatus />
      {text && (
        <div className="message-text">
          <div className="bubble plain">{text}</div>
        </div>
      )}
      {status === 'error' && (
        <div className="delivery-failure">
          <p role="alert">{error}</p>
          {!files.some(({ size }) => size > MAX_ATTACHMENT_BYTES) && (
            <button type="button" className="button small" onClick={() => attachments.retry(message)}>
              {t('Retry send')}
            </button>
          )}
          {files.some((file) => file.status === 'error') && (
            <button type="button" className="button small" onClick={edit}>
              {t('Edit message')}
            </button>
          )}
        </div>
      )}
    </article>
  )
}
