import { useEffect, useState } from 'react'
import { useApp } from '#renderer/app/use-app.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { WorkspaceSetup } from '#renderer/settings/workspace-setup.tsx'
import { app } from '#renderer/shell/app.ts'
import { followService } from '#renderer/shell/follow-service.ts'
import { Auth } from '../sign-in/auth.tsx'
import { DesktopBootError, WebBootError } from './boot-error.tsx'
import { DeletionScreen } from './deletion-screen.tsx'
import { LoadingScreen } from './loading-screen.tsx'

const shell = codeOnDemand(() => import('../shell.tsx'))

/** What stands between the start and the shell: the first gate that isn't passed is shown. */
export function Gates() {
  const { bootError, bootBusy, ready, session, deletionPending, workspaceReady, setupReady } = useApp(
    (state) => state,
  )
  const [retry, setRetry] = useState(() => () => {})

  useEffect(() => {
    const endings = [app.desktopEvents.listen(), followService(app)]
    const start = app.session.start()
    setRetry(() => start.retry)
    return () => {
      start.stop()
      for (const end of endings) end()
    }
  }, [])

  const isSignedIn = session !== null
  useEffect(() => {
    // While the gates are still asked. The shell itself tells of a failure, if it comes to that.
    if (isSignedIn) shell.fetch().catch(() => {})
  }, [isSignedIn])

  if (bootError) {
    return desktop ? (
      <DesktopBootError error={bootError} busy={bootBusy} onRetry={retry} />
    ) : (
      <WebBootError error={bootError} />
    )
  }
  if (!ready) return <LoadingScreen />
  if (!session) return <Auth />
  if (deletionPending) return <DeletionScreen onSignOut={() => void app.session.signOut()} />
  if (!workspaceReady) return <LoadingScreen />
  if (!setupReady) return <WorkspaceSetup key={session.user.id} onReady={app.finishSetup} />
  return (
    <OnDemand key={session.user.id} code={shell} waiting={<LoadingScreen />}>
      {({ Shell }) => <Shell />}
    </OnDemand>
  )
}
