import { Check, Monitor } from 'lucide-react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import type { HandoffAnswer } from './finish-browser-handoff.ts'
import './message-card.css'

export { finishBrowserHandoff } from './finish-browser-handoff.ts'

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
  const { busy, error, run } = useOperation()
  const { status } = message.data
  const answer = (given: HandoffAnswer) => run(() => onFinish(given))
  return (
    <section className="message-card browser-handoff" aria-label={t('Browser action needed')}>
      <h3>{t('Browser')}</h3>
      <p>{message.content}</p>
      {status === 'pending' ? (
        <>
          <button
            type="button"
            className="screen"
            aria-label={t('Take over the browser')}
            disabled={busy}
            onClick={onOpen}
          >
            <Monitor aria-hidden />
          </button>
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
      ) : (
        <p className="outcome">
          {status === 'done' && <Check aria-hidden />}
          {status === 'done' ? t('Done') : t('Skipped')}
        </p>
      )}
      {error && (
        <p className="error-line" role="alert">
          {error}
        </p>
      )}
    </section>
  )
}
