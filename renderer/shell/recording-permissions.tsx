import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { meetings, useMeetings } from '#renderer/meetings/meetings.ts'

const dialog = codeOnDemand(() => import('#renderer/settings/recording/recording-permissions-dialog.tsx'))

/** Asks for what a recording needs, also while a gate is closed: the tray can start one at any time. */
export function RecordingPermissions() {
  const asked = useMeetings((state) => state.recordingPermissions)
  const phase = useLiveRecording()?.phase ?? 'idle'
  if (!asked) return null
  // The overlay also asks for what a running recording lacks: then none waits to be started.
  const isRunning = phase === 'recording' || phase === 'paused'
  return (
    <OnDemand code={dialog}>
      {({ RecordingPermissionsDialog }) => (
        <RecordingPermissionsDialog
          resume={asked === 'start' && !isRunning}
          onClose={() => meetings().set({ recordingPermissions: null })}
        />
      )}
    </OnDemand>
  )
}
