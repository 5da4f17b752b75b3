import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useUser } from '#renderer/data/account.ts'
import { isSessionStored } from '#renderer/data/client.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { codeOnDemand, OnDemand, useSoon } from '#renderer/kit/on-demand.tsx'
import { useEver } from '#renderer/kit/use-ever.ts'
import { Auth } from '../sign-in/auth.tsx'
import { start, startStore } from '../start.ts'
import { DesktopBootError, WebBootError } from './boot-error.tsx'
import { LoadingScreen } from './loading-screen.tsx'

/** Everything that takes an account to be of use. */
const accountGates = codeOnDemand(() => import('./account-gates.tsx'))

/** What stands between the start and the shell: the first gate that isn't passed is shown. */
export function Gates() {
  const { ready, error, busy } = useStore(startStore)
  const [retry, setRetry] = useState(() => () => {})

  useEffect(() => {
    // While the start still asks who is signed in. The screen tells of a failure, if it comes to that.
    if (isSessionStored()) accountGates.fetch().catch(() => {})
    const started = start()
    setRetry(() => started.retry)
    return started.stop
  }, [])

  if (error) {
    return desktop ? (
      <DesktopBootError error={error} busy={busy} onRetry={retry} />
    ) : (
      <WebBootError error={error} />
    )
  }
  return ready ? <SignIn /> : <LoadingScreen />
}

function SignIn() {
  const isSignedIn = useUser() !== null
  const wasSignedOut = useEver(!isSignedIn)
  const wasSignedIn = useEver(isSignedIn)
  useSoon(accountGates)

  return (
    <>
      {!isSignedIn && <Auth />}
      {/* Stays when the account leaves, and ends what it has begun. */}
      {wasSignedIn && (
        <OnDemand code={accountGates} waiting={isSignedIn && <LoadingScreen keepsLogo={wasSignedOut} />}>
          {({ AccountGates }) => <AccountGates hasJustSignedIn={wasSignedOut} />}
        </OnDemand>
      )}
    </>
  )
}
