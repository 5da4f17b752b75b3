/*
 * Draws the desktop sign-in form and runs one attempt at a time. The address goes over the bridge,
 * whose promise stays open while the user is in the browser, and the tokens it brings become the
 * client's session. isWaiting locks the field and the button and brings up Cancel, while error
 * holds the one message on view, whether from signing in or from a legal link.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { DesktopBridge } from '#bridge/contract.ts'
import { buildSettings } from '#common/build-settings.ts'
import type { Backend } from '#renderer/data/client.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { EmailField } from './email-field.tsx'
import { LegalNotice } from './legal-notice.tsx'
import './sign-in.css'

type BrowserSignInProps = {
  /**
   * Each method may be missing. Without signIn the user gets a message; without cancelSignIn or
   * openExternal the click does nothing.
   */
  bridge: Partial<Pick<DesktopBridge, 'signIn' | 'cancelSignIn' | 'openExternal'>>
  client: Pick<Backend, 'auth'>
}

/** Signs in on the desktop: the system's browser does it, the main process brings the session back. */
export function BrowserSignIn({ bridge, client }: BrowserSignInProps) {
  useLocale()
  const [email, setEmail] = useState('')
  const [isWaiting, setWaiting] = useState(false)
  const [error, setError] = useState('')
  const input = useRef<HTMLInputElement>(null)

  useEffect(() => {
    // Runs at the first render and again when an attempt ends, so the user can correct the address
    // at once.
    if (!isWaiting) input.current?.focus()
  }, [isWaiting])

  async function signIn(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (isWaiting) return
    setWaiting(true)
    setError('')
    try {
      if (!bridge.signIn) throw new Error(t('Open the Tandelo desktop app to sign in.'))
      const tokens = await bridge.signIn({ email: email.trim().toLowerCase() })
      const { error } = await client.auth.setSession(tokens)
      // The client reports a refusal in its result. Throwing it takes it to the same catch as a
      // failure of the bridge.
      if (error) throw new Error(t('Could not complete sign-in. Please try again.'))
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : t('Could not sign in. Please try again.'))
    }
    // Reached after success and failure alike. Cancel doesn't end the waiting itself: it depends
    // on the bridge settling signIn, which leads here.
    setWaiting(false)
  }

  async function openLegalPage(address: string) {
    try {
      await bridge.openExternal?.(address)
    } catch {
      setError(t('Could not open the legal page. Please try again.'))
    }
  }

  return (
    <main className="sign-in">
      <div className="window-drag-strip" />
      <div className="box">
        <BrandLogo alt="Tandelo" />
        <h1>{t('Continue to Tandelo')}</h1>
        <p className="lead">
          {isWaiting
            ? t('Finish signing in in your browser. We’ll bring you back here when you’re done.')
            : t('Enter your email to sign in')}
        </p>
        <form onSubmit={signIn}>
          <EmailField ref={input} value={email} readOnly={isWaiting} onChange={setEmail} />
          <ErrorLine>{error}</ErrorLine>
          <button type="submit" className="button primary large" disabled={isWaiting}>
            {isWaiting ? t('Waiting for sign-in…') : t('Continue')}
          </button>
          {isWaiting && (
            <button type="button" className="button quiet" onClick={() => void bridge.cancelSignIn?.()}>
              {t('Cancel')}
            </button>
          )}
        </form>
      </div>
      <LegalNotice origin={buildSettings.webAppUrl} onOpen={openLegalPage} />
    </main>
  )
}
