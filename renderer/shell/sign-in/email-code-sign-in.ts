import { isAuthRetryableFetchError, type Session } from '@supabase/auth-js'
import { createStore } from 'zustand/vanilla'
import type { TextKey } from '#common/texts.ts'
import type { Backend } from '#renderer/data/client.ts'
import { codeOnDemand } from '#renderer/kit/on-demand.tsx'
import { isWholeCode, onlyDigits } from './code-digits.ts'
import type { PendingSignInCode } from './pending-code.ts'

export type EmailCodeOptions = {
  client: Pick<Backend, 'auth'>
  /** A code sent before a reload: the sign-in goes on where it was. */
  initialCode?: PendingSignInCode | undefined
  onSignedIn: (session: Session) => void
  /** Called with the code that was sent, and without one when the user goes back to the address. */
  onCodeChange: (code?: PendingSignInCode) => void
}

type State = {
  step: 'email' | 'code'
  /** Where the last change of step led; the new step slides in from there. */
  direction?: 'forward' | 'back'
  email: string
  /** Whom the code being typed in was sent to. */
  sentAddress: string
  code: string
  request: 'none' | 'sending' | 'verifying'
  error?: TextKey | undefined
  notice?: TextKey | undefined
  now: number
  /** By address: the earliest time for a new code. */
  resendAfter: Readonly<Record<string, number>>
}

/** The field for a code is fetched with the first one: whoever is signed in never needs it. */
export const codeField = codeOnDemand(() => import('./code-input.tsx'))

const codeLength = 6
const waitBetweenCodes = 60_000

function addressInUse({ step, email, sentAddress }: State) {
  return (step === 'code' ? sentAddress : email).trim().toLowerCase()
}

/** How many seconds the address in use has to wait for its next code. */
export function secondsToWait(state: State) {
  const wait = (state.resendAfter[addressInUse(state)] ?? 0) - state.now
  // It lasts longer than it can only on a clock that has been set back.
  return wait > waitBetweenCodes ? 0 : Math.max(0, Math.ceil(wait / 1000))
}

/** Signing in with a code sent by e-mail. One request runs at a time; what is asked for meanwhile is ignored. */
export function createEmailCodeSignIn({ client, initialCode, onSignedIn, onCodeChange }: EmailCodeOptions) {
  const store = createStore<State>(() => ({
    step: initialCode ? 'code' : 'email',
    email: initialCode?.email ?? '',
    sentAddress: initialCode?.email ?? '',
    code: '',
    request: 'none',
    now: Date.now(),
    resendAfter: initialCode ? { [initialCode.email]: initialCode.sentAt + waitBetweenCodes } : {},
  }))
  const { getState, setState } = store

  async function sendCode() {
    const address = addressInUse(getState())
    if (getState().request !== 'none' || secondsToWait({ ...getState(), now: Date.now() })) return
    setState({ request: 'sending', error: undefined, notice: undefined })
    try {
      const [{ error }] = await Promise.all([
        client.auth.signInWithOtp({ email: address, options: { shouldCreateUser: true } }),
        // The code is on its way all the same: where its field goes, its user can try again.
        codeField.fetch().catch(() => {}),
      ])
      if (error) throw error
      const now = Date.now()
      onCodeChange({ email: address, sentAt: now })
      setState(({ step, resendAfter }) => ({
        ...(step === 'code'
          ? { notice: 'A new code is on its way. Use the latest email.' }
          : { step: 'code', direction: 'forward' }),
        now,
        resendAfter: { ...resendAfter, [address]: now + waitBetweenCodes },
        sentAddress: address,
        code: '',
      }))
    } catch {
      setState({ error: 'Could not send a code. Please wait a minute and try again.' })
    }
    setState({ request: 'none' })
  }

  async function verifyCode(code = getState().code) {
    if (getState().request !== 'none' || !isWholeCode(code)) return
    setState({ request: 'verifying', error: undefined, notice: undefined })
    try {
      const { data, error } = await client.auth.verifyOtp({
        email: getState().sentAddress,
        token: code,
        type: 'email',
      })
      // The client also answers with an error when it never reached the service: that says nothing of the code.
      if (isAuthRetryableFetchError(error)) throw error
      if (data.session && !error) onSignedIn(data.session)
      else
        setState({
          error:
            error?.status === 429
              ? 'Too many attempts. Please wait a minute and try again.'
              : 'That code is invalid or expired. Please try again.',
        })
    } catch {
      setState({ error: 'Could not verify your code. Check your connection and try again.' })
    }
    setState({ request: 'none' })
  }

  return {
    store,
    sendCode,
    verifyCode,
    changeEmail: (email: string) => setState({ email }),
    changeCode: (text: string) => setState({ code: onlyDigits(text).slice(0, codeLength) }),
    backToEmail() {
      onCodeChange()
      setState({ step: 'email', direction: 'back', code: '', error: undefined, notice: undefined })
    },
    tick: () => setState({ now: Date.now() }),
  }
}
