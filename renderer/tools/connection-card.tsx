/*
 * Shows a bot's request for an app as a card that moves from a button to waiting to a settled
 * outcome. useConnection holds the progress; Authorize only sets isAsking, which opens the consent
 * dialog over the page. The dialog gets the same connection object, so what happens there shows on
 * the card as well. An error appears in one place at a time: in the dialog while it is open,
 * otherwise on the card.
 */
import { createPortal } from 'react-dom'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { Settled } from '#renderer/kit/settled.tsx'
import { ConnectionConsent } from './connection-consent.tsx'
import { ConnectorLogo } from './connector-logo.tsx'
import { useConnection } from './use-connection.ts'
import './message-card.css'

type ConnectionCardProps = { message: ChatMessage; botId: string; botName: string }

/** A bot's request for access to an outside app. */
export function ConnectionCard({ message: { data }, botId, botName }: ConnectionCardProps) {
  useLocale()
  // Called once here and passed on; a second call in the dialog would not be this connection.
  const connection = useConnection(data, botId)
  const { isConnected, isWaiting, busy, error } = connection
  // An empty name falls through as a missing one does: with name '' and toolkit 'gmail' the card
  // reads “gmail”.
  const name = data.name || data.toolkit || ''
  return (
    <section className="message-card connection" aria-label={t('Connect {{v0}}', { v0: name })}>
      <ConnectorLogo app={data} />
      <div className="about">
        <strong>{name}</strong>
        {data.description && <p>{data.description}</p>}
      </div>
      {isConnected && <Settled className="outcome">{t('Added')}</Settled>}
      {!isConnected && !isWaiting && (
        <button
          type="button"
          className="button primary"
          disabled={busy}
          onClick={() => connection.setAsking(true)}
        >
          {t('Authorize')}
        </button>
      )}
      {isWaiting && (
        <div className="waiting">
          {connection.isSpinning && <LoadingSpinner />}
          <span>{t('Waiting for {{name}} authorization…', { name })}</span>
          <button type="button" className="button link" disabled={busy} onClick={connection.authorize}>
            {t('Reopen')}
          </button>
        </div>
      )}
      {!connection.isAsking && <ErrorLine>{error}</ErrorLine>}
      {connection.isAsking &&
        createPortal(
          <ConnectionConsent app={data} name={name} botName={botName} connection={connection} />,
          document.body,
        )}
    </section>
  )
}
