/*
 * Two screens for a start that failed, each with an alert and a button to try again. The desktop
 * one words any error as one of two fixed messages and leaves the retry to its caller. The web one
 * shows the error's own message above some commands to run, and its retry loads the whole page
 * anew.
 */
import { RefreshCw } from 'lucide-react'
import { messageOf } from '#common/message-of.ts'
import {
  CONNECTION_MESSAGE,
  recoverableStartupError,
  STARTUP_MESSAGE,
} from '#renderer/data/startup-recovery.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { isLate, lateError } from '#renderer/data/time-limits.ts'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import './gates.css'

type DesktopBootErrorProps = {
  error: unknown
  /** An attempt runs; this screen stays until it has ended. */
  busy: boolean
  /**
   * Can't be called while busy: the button is disabled then, so a second click doesn't begin
   * another attempt.
   */
  onRetry: () => void
}

export function DesktopBootError({ error, busy, onRetry }: DesktopBootErrorProps) {
  useLocale()
  return (
    <main className="gate">
      <BrandLogo />
      <p role="alert">{t(recoverableStartupError(error) ? CONNECTION_MESSAGE : STARTUP_MESSAGE)}</p>
      <button type="button" className="button primary" disabled={busy} onClick={onRetry}>
        <RefreshCw aria-hidden />
        {busy ? t('Connecting…') : t('Try again')}
      </button>
    </main>
  )
}

/** What brings up the services that this page looks for on a developer's computer. */
const localSetUp = ['cd tandelo', 'npm install', 'npm start -- --no-open', '# open the address it prints']

export function WebBootError({ error: given }: { error: unknown }) {
  useLocale()
  // What isLate() recognises is shown as a fresh lateError(); any other error reaches messageOf()
  // as it came.
  const error = isLate(given) ? lateError() : given
  return (
    <main className="gate">
      <BrandLogo />
      <p role="alert">{t(messageOf(error))}</p>
      <pre>
        <code>{localSetUp.map((line) => t(line)).join('\n')}</code>
      </pre>
      <button type="button" className="button primary" onClick={() => location.reload()}>
        <RefreshCw aria-hidden />
        {t('Try again')}
      </button>
    </main>
  )
}
