/*
 * Shows why an outbox entry failed, with a button to send it again and one to take it back for
 * editing. An attachment over the size limit takes precedence over the other reasons and removes
 * the retry button, since the same body would be too large again.
 */
import { MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { app } from '#renderer/app/app.ts'
import { messageSendErrorMessage } from '#renderer/data/error-message.ts'
import { messageOutbox, type OutboxEntry } from '#renderer/data/outbox.ts'
import { t } from '#renderer/data/texts.ts'
import { tooLargeText } from '../attachments/attachment-drafts.ts'
import { useLatestConversation } from '../conversation/conversation-data.tsx'
import { conversations } from '../conversations.ts'

function showFailure(error: unknown) {
  app().showError(t(messageSendErrorMessage(error)))
}

/** Below a message that didn't arrive, or may have: its user decides what becomes of it. */
export function FailedMessage({ entry }: { entry: OutboxEntry }) {
  const latest = useLatestConversation()
  const { id, body, nativeAttempted } = entry
  // Strictly greater, so a file of exactly the limit passes. The first one over it is named in the
  // text.
  const tooLarge = body.attachments?.find(({ size }) => size > MAX_ATTACHMENT_BYTES)
  const reason = nativeAttempted
    ? t('Delivery is unconfirmed. Check the conversation before retrying.')
    : t('Message didn’t send. Please try again.')

  return (
    <div className="delivery-failure">
      <p role="alert">{tooLarge ? tooLargeText(tooLarge) : reason}</p>
      <div>
        {!tooLarge && (
          <button
            type="button"
            className="button small"
            onClick={() => {
              // Nothing waits for the retry: `goOnWriting` runs at once, and a later rejection
              // reaches the user through `showFailure`.
              void messageOutbox.retry(id).catch(showFailure)
              conversations().goOnWriting()
            }}
          >
            {t('Retry send')}
          </button>
        )}
        <button
          type="button"
          className="button small"
          onClick={() => {
            // Undefined when the entry replies to nothing or its target isn't among the
            // conversation's messages.
            const replied = latest().messages.find((message) => message.id === body.reply_to)
            conversations().sending.takeBack(entry, replied)
          }}
        >
          {t('Edit message')}
        </button>
      </div>
    </div>
  )
}
