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
  bridge: Partial<Pick<DesktopBridge, 'signIn' | 'cancelSignIn' | 'openExternal'>>
  client: Pick<Backend, 'auth'>
}

/** Signs in on the desktop: the system's browser does it, the main process brings the session back. */
export function BrowserSignIn({ bridge, client }: BrowserSignInProps) {
  useLocale()
  const [email, setEmail] = useState('')
  const [attempt, setAttempt] = useState<'none' | 'starting' | 'waiting'>('none')
  const [error, setError] = useState('')
  const input = useRef<HTMLInputElement>(null)
  const busy = attempt !== 'none'

  useEffect(() => {
    if (!busy) input.current?.focus()
  }, [busy])

  async function signIn(event: FormEvent) {
    event.preventDefault()
    if (busy) return
    setAttempt('starting')
    setError('')
    try {
      if (!bridge.signIn) throw new Error(t('Open the Tandelo desktop app to sign in.'))
      setAttempt('waiting')
      const tokens = await bridge.signIn({ email: email.trim().toLowerCase() })
      const { error } = await client.auth.setSession(tokens)
      if (error) throw new Error(t('Could not complete sign-in. Please try again.'))
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : t('Could not sign in. Please try again.'))
    }
    setAttempt('none')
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
          {attempt === 'waiting'
            ? t('Finish signing in in your browser. We’ll bring you back here when you’re done.')
            : t('Enter your email to sign in')}
        </p>
        <form onSubmit={signIn}>
          <EmailField ref={input} value={email} readOnly={busy} onChange={setEmail} />
          <ErrorLine>{error}</ErrorLine>
          <button type="submit" className="button primary large" disabled={busy}>
            {attempt === 'waiting'
              ? t('Waiting for sign-in…')
              : attempt === 'starting'
                ? t('Continuing...')
                : t('Continue')}
          </button>
          {attempt === 'waiting' && (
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
