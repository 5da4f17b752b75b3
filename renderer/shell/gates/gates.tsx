import { Fragment, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useUser } from '#renderer/data/account.ts'
import { useBots } from '#renderer/data/bots.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { WorkspaceSetup } from '#renderer/settings/workspace-setup.tsx'
import { followDesktop } from '../desktop-events.ts'
import { firstRun, useFirstRun } from '../first-run.ts'
import { followAccounts } from '../follow-account.ts'
import { RecordingPermissions } from '../recording-permissions.tsx'
import { Auth } from '../sign-in/auth.tsx'
import { signOut, start, startStore } from '../start.ts'
import { DesktopBootError, WebBootError } from './boot-error.tsx'
import { DeletionScreen } from './deletion-screen.tsx'
import { LoadingScreen } from './loading-screen.tsx'

const onboarding = codeOnDemand(() => import('#renderer/settings/onboarding/meeting-onboarding.tsx'))
const shell = codeOnDemand(() => import('../shell.tsx'))

/** What stands between the start and the shell: the first gate that isn't passed is shown. */
export function Gates() {
  const { ready, error, busy } = useStore(startStore)
  const [retry, setRetry] = useState(() => () => {})

  useEffect(() => {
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
  return ready ? <AccountGates /> : <LoadingScreen />
}

/** The gates of whoever is signed in. Everything behind them is mounted anew for each user. */
function AccountGates() {
  const user = useUser()
  const isSignedIn = user !== null
  const [wasSignedOut, setSignedOut] = useState(!isSignedIn)
  if (!isSignedIn && !wasSignedOut) setSignedOut(true)

  useEffect(() => {
    const endings = [followDesktop(), followAccounts()]
    return () => {
      for (const end of endings) end()
    }
  }, [])
  useEffect(() => {
    // While the gates are still asked. The shell itself tells of a failure, if it comes to that.
    if (isSignedIn) shell.fetch().catch(() => {})
    // Only who signs in can be new.
    else onboarding.fetch().catch(() => {})
  }, [isSignedIn])

  if (!user) return <Auth />
  return (
    <Fragment key={user.id}>
      <Workspace owner={user.id} hasJustSignedIn={wasSignedOut} />
      <RecordingPermissions />
    </Fragment>
  )
}

function Workspace({ owner, hasJustSignedIn }: { owner: string; hasJustSignedIn: boolean }) {
  const { deletionPending, meetingSetup, desktopReplay, setupReady } = useFirstRun()
  const isReady = useBots((state) => state.isReady)
  if (deletionPending) return <DeletionScreen onSignOut={() => void signOut()} />
  const loading = <LoadingScreen keepsLogo={hasJustSignedIn} />
  if (!isReady) return loading
  if (meetingSetup) {
    return (
      <OnDemand code={onboarding} waiting={loading}>
        {({ MeetingOnboarding }) => (
          <MeetingOnboarding
            owner={owner}
            desktopReplay={desktopReplay}
            onDone={firstRun().finishOnboarding}
          />
        )}
      </OnDemand>
    )
  }
  if (!setupReady) return <WorkspaceSetup onReady={firstRun().finishSetup} />
  return (
    <OnDemand code={shell} waiting={loading}>
      {({ Shell }) => <Shell />}
    </OnDemand>
  )
}
