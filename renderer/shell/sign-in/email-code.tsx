/*
 * Draws both steps of signing in, the address and the code, from one store that lives as long as
 * the component. What the user does goes to the methods of signIn, and the screen follows the
 * state that comes back through useStore. The form, the code field once it is complete and the
 * resend button can each start a request, and while one runs the controls of both steps are
 * locked. A clock ticks every second for the wait between two codes.
 */
import { ChevronLeft } from 'lucide-react'
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Translated } from '#renderer/data/translated.tsx'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { BrowserBack } from '#renderer/kit/browser-back.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { OnDemand } from '#renderer/kit/on-demand.tsx'
import { useVisualViewport } from '#renderer/kit/phone/use-visual-viewport.ts'
import { isWholeCode } from './code-digits.ts'
import {
  codeField,
  createEmailCodeSignIn,
  type EmailCodeOptions,
  secondsToWait,
} from './email-code-sign-in.ts'
import { EmailField } from './email-field.tsx'
import { LegalNotice } from './legal-notice.tsx'
import './sign-in.css'

/** Signs in on the web: an e-mail address, then the code that was sent to it. */
export function EmailCode(options: EmailCodeOptions) {
  useLocale()
  // The store is made on the first render only, so options that change later don't reach it.
  const [signIn] = useState(() => createEmailCodeSignIn(options))
  const state = useStore(signIn.store)
  const { step, code, request, error, notice } = state
  const input = useRef<HTMLInputElement>(null)
  const lead = useId()
  // Sending and verifying both count. The browser's Back is held as well: its leave handler then
  // returns true without calling backToEmail.
  const busy = request !== 'none'
  // Whole seconds until the next code may be asked for, as in "Resend code (40s)" 20 seconds after
  // the last one. Above zero it blocks Continue at the address and the resend button at the code.
  const wait = secondsToWait(state)
  // Sets the height of the page and tells whether a keyboard is open: in a window of 800 pixels, a
  // height of 500 leaves 300 and counts as open, while 700 leaves 100 and doesn't.
  const { height } = useVisualViewport()

  useEffect(() => {
    // Runs in both steps, since the address step waits for the minute too. signIn stays the same
    // object, so there is one interval until the component goes.
    const clock = setInterval(signIn.tick, 1000)
    return () => clearInterval(clock)
  }, [signIn])

  // Whenever the screen waits for the user, typing goes to its field and replaces a refused code.
  useEffect(() => {
    // A disabled field can't take the focus, so this waits for the end of the request and runs
    // again when busy changes. It also depends on the step, because the box is keyed by it and
    // each step mounts a new input.
    if (busy) return
    input.current?.focus()
    // Only the code is selected. An address keeps its text, so that it can be corrected instead of
    // typed anew.
    if (step === 'code') input.current?.select()
  }, [step, busy])

  // Enter and the Continue button both end up here. A disabled Continue blocks Enter as well, so
  // the wait and an incomplete code are held back by the button and not checked again here.
  function submit(event: FormEvent) {
    event.preventDefault()
    void (step === 'email' ? signIn.sendCode() : signIn.verifyCode())
  }

  return (
    <main
      className="sign-in"
      style={{ '--auth-height': `${height}px` }}
      // An on-screen keyboard is open.
      data-keyboard={innerHeight - height > 120}
    >
      {step === 'code' && (
        <>
          <BrowserBack leave={() => busy || signIn.backToEmail()} />
          <IconButton className="back" title={t('Back')} disabled={busy} onClick={signIn.backToEmail}>
            <ChevronLeft aria-hidden />
          </IconButton>
        </>
      )}
      <div className="box" key={step} data-direction={state.direction}>
        <span className="brand" role="img" aria-label="Tandelo">
          <BrandLogo />
        </span>
        <h1>{step === 'email' ? t('Continue to Tandelo') : t('Enter your code')}</h1>
        <p id={lead} className="lead">
          {step === 'email' ? (
            t('Enter your email to sign in')
          ) : (
            <Translated
              text="We sent a 6-digit code to <email>{{email}}</email>."
              values={{ email: state.sentAddress }}
              tags={{ email: <strong /> }}
            />
          )}
        </p>
        <form onSubmit={submit}>
          {step === 'email' ? (
            <EmailField
              ref={input}
              value={state.email}
              placeholder={t('Email address')}
              readOnly={busy}
              onChange={signIn.changeEmail}
            />
          ) : (
            <OnDemand code={codeField}>
              {({ CodeInput }) => (
                <CodeInput
                  ref={input}
                  value={code}
                  disabled={busy}
                  isRefused={Boolean(error)}
                  describedBy={lead}
                  onChange={signIn.changeCode}
                  onComplete={signIn.verifyCode}
                />
              )}
            </OnDemand>
          )}
          <ErrorLine>{error && t(error)}</ErrorLine>
          {notice && (
            <p className="notice-line" role="status">
              {t(notice)}
            </p>
          )}
          <button
            type="submit"
            className="button primary large"
            disabled={busy || (step === 'email' ? wait > 0 : !isWholeCode(code))}
          >
            {request === 'sending'
              ? t('Continuing...')
              : request === 'verifying'
                ? t('Verifying...')
                : t('Continue')}
          </button>
          {step === 'code' && (
            <div className="other-ways">
              <button
                type="button"
                className="button quiet"
                disabled={busy || wait > 0}
                onClick={() => void signIn.sendCode()}
              >
                {wait > 0 ? t('Resend code ({{v0}}s)', { v0: wait }) : t('Resend code')}
              </button>
              <button type="button" className="button link" disabled={busy} onClick={signIn.backToEmail}>
                {t('Use a different email')}
              </button>
            </div>
          )}
        </form>
      </div>
      <LegalNotice />
    </main>
  )
}
