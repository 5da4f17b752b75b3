/*
 * Shows a bot's request for help in the browser as a card in the conversation. The message's
 * status decides what stands below the text: a pending one has the preview and three buttons, a
 * settled one just its outcome. Opening the browser answers nothing; the bot hears from the user
 * through the other two buttons. The card changes to its outcome only when the message itself
 * comes back with another status.
 */
import type { ChatMessage } from '#common/records/chat-message.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { Settled } from '#renderer/kit/settled.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { BrowserPreview } from './browser/browser-preview.tsx'
import type { HandoffAnswer } from './finish-browser-handoff.ts'
import './message-card.css'
import './browser-handoff-card.css'

type BrowserHandoffCardProps = {
  message: ChatMessage
  /** Opens the bot's browser for the user. */
  onOpen: () => void
  /** Answers the bot; a failure is shown in the card. */
  onFinish: (answer: HandoffAnswer) => Promise<unknown>
}

/** A bot's request that the user does a step in its browser. */
export function BrowserHandoffCard({ message, onOpen, onFinish }: BrowserHandoffCardProps) {
  useLocale()
  // One operation for both answers: while either is on its way, the preview and all three buttons
  // are disabled.
  const { busy, error, run } = useOperation()
  // Anything but pending or done is shown as skipped.
  const { status } = message.data
  const answer = (given: HandoffAnswer) => run(() => onFinish(given))
  return (
    <section className="message-card browser-handoff" aria-label={t('Browser action needed')}>
      <h3>{t('Browser')}</h3>
      <p className="request">{message.content}</p>
      {status === 'pending' ? (
        <>
          <BrowserPreview label={t('Take over the browser')} disabled={busy} onOpen={onOpen} />
          <div className="actions">
            <button type="button" className="button primary" disabled={busy} onClick={onOpen}>
              {t('Take over')}
            </button>
            <button type="button" className="button" disabled={busy} onClick={() => answer('done')}>
              {t('I’m done')}
            </button>
            <button type="button" className="button quiet" disabled={busy} onClick={() => answer('skipped')}>
              {t('Skip')}
            </button>
          </div>
        </>
      ) : status === 'done' ? (
        <Settled className="outcome">{t('Done')}</Settled>
      ) : (
        <span className="settled outcome skipped">{t('Skipped')}</span>
      )}
      <ErrorLine>{error}</ErrorLine>
    </section>
  )
}
