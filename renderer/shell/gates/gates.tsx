import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useUser } from '#renderer/data/account.ts'
import { isSessionStored } from '#renderer/data/client.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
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
  const [wasSignedOut, setSignedOut] = useState(!isSignedIn)
  const [wasSignedIn, setSignedIn] = useState(isSignedIn)
  if (!isSignedIn && !wasSignedOut) setSignedOut(true)
  if (isSignedIn && !wasSignedIn) setSignedIn(true)

  useEffect(() => {
    if (isSignedIn) return
    // The sign-in comes first; whoever then looks for their code finds the rest there.
    const timer = setTimeout(() => accountGates.fetch().catch(() => {}), 1_000)
    return () => clearTimeout(timer)
  }, [isSignedIn])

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
