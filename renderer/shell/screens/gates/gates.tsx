/*
 * Decides what fills the window until the user reaches the shell. The effect starts the session on
 * mount, and the app's shared state then drives the chain of returns: each change renders again,
 * and the first condition that holds wins. The order matters, as later checks rely on earlier
 * ones.
 */
import { useEffect, useState } from 'react'
import { desktop } from '#renderer/data/desktop.ts'
import { WorkspaceSetup } from '#renderer/settings/workspace-setup.tsx'
import { app } from '#renderer/shell/app/app.ts'
import { followService } from '#renderer/shell/app/live.ts'
import { useApp } from '#renderer/shell/app/use-app.ts'
import { useLoaded } from '#renderer/shell/kit/use-loaded.ts'
import { Auth } from '../sign-in/auth.tsx'
import { DesktopBootError, WebBootError } from './boot-error.tsx'
import { DeletionScreen } from './deletion-screen.tsx'
import { LoadingScreen } from './loading-screen.tsx'

/** What stands between the start and the shell: the first gate that isn't passed is shown. */
export function Gates() {
  const { bootError, bootBusy, ready, session, deletionPending, workspaceReady, setupReady } = useApp(
    (state) => state,
  )
  // React calls a function given to useState and keeps its result, so the outer arrow yields the
  // empty function that is used until the session starts.
  const [retry, setRetry] = useState(() => () => {})
  // Fetched while the gates are still asked: whoever only signs in doesn't wait for it.
  const shell = useLoaded(() => import('../shell.tsx'), session !== null, setBootError)

  useEffect(() => {
    const endings = [app.desktopEvents.listen(), followService(app)]
    const start = app.session.start()
    // Passed bare, start.retry would be called at once as a state updater, and its result stored.
    setRetry(() => start.retry)
    return () => {
      start.stop()
      for (const end of endings) end()
    }
  }, [])

  if (bootError) {
    return desktop ? (
      <DesktopBootError error={bootError} busy={bootBusy} onRetry={retry} />
    ) : (
      <WebBootError error={bootError} />
    )
  }
  if (!ready) return <LoadingScreen />
  // Past this line session is set, which the user ids below need.
  if (!session) return <Auth />
  if (deletionPending) return <DeletionScreen onSignOut={() => void app.session.signOut()} />
  if (!workspaceReady) return <LoadingScreen />
  // With the user's id as key, signing in as somebody else mounts anew, with none of the earlier
  // user's local state.
  if (!setupReady) return <WorkspaceSetup key={session.user.id} onReady={app.finishSetup} />
  return shell ? <shell.Shell key={session.user.id} /> : <LoadingScreen />
}

function setBootError(bootError: unknown) {
  app.set({ bootError })
}
