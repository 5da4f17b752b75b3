/*
 * Explains in a dialog what access means, then starts the authorization when the user continues.
 * It keeps no state of its own: busy, error and the actions come from the connection that the card
 * passes in. Closing the dialog sets isAsking to false there, which makes the card take it away.
 */
import { Check } from 'lucide-react'
import type { ChatMessageData } from '#common/records/chat-message.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { ConnectorLogo } from './connector-logo.tsx'
import type { useConnection } from './use-connection.ts'
import './connection-consent.css'

type ConnectionConsentProps = {
  app: ChatMessageData
  /** The app's. */
  name: string
  botName: string
  /**
   * The card's own connection, not a second one, so both show the same progress.
   */
  connection: ReturnType<typeof useConnection>
}

/** Tells what the bot will be able to do with the app, before the user signs in there. */
export function ConnectionConsent({ app, name, botName, connection }: ConnectionConsentProps) {
  useLocale()
  // While busy, the button is disabled and reads Connecting…, which keeps a second click from
  // starting another authorization.
  const { busy, error } = connection
  const title = t('Connect to {{v0}}', { v0: name })
  // Pairs of a promise and its detail. The promise is also the list key, so no two may read the
  // same.
  const points = [
    [
      t('Sign in securely to your {{v0}}', { v0: name }),
      t('{{v0}} never sees your password', { v0: botName }),
    ],
    [
      t('You decide what {{v0}} can do', { v0: botName }),
      t('{{v0}} only gets the access you approve', { v0: botName }),
    ],
    [t('You’re in control of your apps'), t('Remove access to {{v0}} anytime', { v0: name })],
  ]
  // A failure in ConnectorCredit goes to connection.run as a rejected promise, so it is handled
  // like a failure of the connection's own work. Without that, the dialog would need an error
  // state beside the connection's.
  return (
    <Dialog
      title={title}
      className="connection-consent"
      focusInput={false}
      onClose={() => connection.setAsking(false)}
    >
      <ConnectorLogo app={app} size={34} />
      <h2>{title}</h2>
      <p className="notice-line">{t('Let {{name}} access this app on your behalf', { name: botName })}</p>
      <ul aria-label={t('You stay in charge')}>
        {points.map(([line, detail]) => (
          <li key={line}>
            <Check aria-hidden />
            <div>
              {line}
              <small>{detail}</small>
            </div>
          </li>
        ))}
      </ul>
      <p className="hint">{t('You can manage or remove this connection anytime in Connect apps')}</p>
      <ErrorLine>{error}</ErrorLine>
      <ConnectorCredit onError={(failure) => connection.run(() => Promise.reject(failure))} />
      <button type="button" className="button primary large" disabled={busy} onClick={connection.authorize}>
        {busy ? t('Connecting…') : t('Continue')}
      </button>
    </Dialog>
  )
}
