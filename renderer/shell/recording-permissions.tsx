import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { meetings, useMeetings } from '#renderer/meetings/meetings.ts'

const dialog = codeOnDemand(() => import('#renderer/settings/recording/recording-permissions-dialog.tsx'))

/** Asks for what a recording needs, also while a gate is closed: the tray can start one at any time. */
export function RecordingPermissions() {
  const asked = useMeetings((state) => state.recordingPermissions)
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
