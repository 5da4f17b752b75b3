import { useLayoutEffect } from 'react'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { meetings, useMeetings } from '#renderer/meetings/meetings.ts'

const dialog = codeOnDemand(() => import('#renderer/settings/recording/recording-permissions-dialog.tsx'))

/** Asks for what a recording needs, also while a gate is closed: the tray can start one at any time. */
export function RecordingPermissions() {
  const asked = useMeetings((state) => state.recordingPermissions)
  const phase = useLiveRecording()?.phase ?? 'idle'
  // The overlay also asks for what a running recording lacks: then none waits to be started, nor once that one has ended.
  const isStarted = asked === 'start' && (phase === 'recording' || phase === 'paused')
  useLayoutEffect(() => {
    if (isStarted) meetings().set({ recordingPermissions: 'setup' })
  }, [isStarted])
  if (!asked) return null
  return (
    <OnDemand code={dialog}>
      {({ RecordingPermissionsDialog }) => (
        <RecordingPermissionsDialog
          resume={asked === 'start'}
          onClose={() => meetings().set({ recordingPermissions: null })}
        />
      )}
    </OnDemand>
  )
}
