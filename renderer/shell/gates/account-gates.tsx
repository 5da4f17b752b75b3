import { Fragment, useEffect } from 'react'
import { createPortal } from 'react-dom'
import { useUser } from '#renderer/data/account.ts'
import { useBots } from '#renderer/data/bots.ts'
import { isSessionStored } from '#renderer/data/client.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { WorkspaceSetup } from '#renderer/settings/workspace-setup.tsx'
import { followDesktop } from '../desktop-events.ts'
import { firstRun, useFirstRun } from '../first-run.ts'
import { followAccounts } from '../follow-account.ts'
import { RecordingPermissions } from '../recording-permissions.tsx'
import { signOut } from '../sign-out.ts'
import { DeletionScreen } from './deletion-screen.tsx'
import { LoadingScreen } from './loading-screen.tsx'

const onboarding = codeOnDemand(() => import('#renderer/settings/onboarding/meeting-onboarding.tsx'))
const shell = codeOnDemand(() => import('../shell.tsx'))

// While the gates are still asked. The screens themselves tell of a failure, if it comes to that.
shell.fetch().catch(() => {})
// Only who signs in can be new.
if (!isSessionStored()) onboarding.fetch().catch(() => {})

type AccountGatesProps = { hasJustSignedIn: boolean }

/** The gates of whoever is signed in. Everything behind them is mounted anew for each user. */
export function AccountGates({ hasJustSignedIn }: AccountGatesProps) {
  const user = useUser()
  useEffect(() => {
    // The main process may have something to say already, which is for an account that has begun.
    const endings = [followAccounts(), followDesktop()]
    // Whatever can't be read ahead is read, and its failure told, where it shows.
    shell
      .fetch()
      .then(({ readAhead }) => readAhead())
      .catch(() => {})
    return () => {
      for (const end of endings) end()
    }
  }, [])
  return (
    <>
      {user && (
        <Fragment key={user.id}>
          <Workspace owner={user.id} hasJustSignedIn={hasJustSignedIn} />
          <RecordingPermissions />
        </Fragment>
      )}
      {/* What covers the app puts it out of reach, but not the notices that come meanwhile. */}
      {createPortal(<Toaster />, document.body)}
    </>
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
