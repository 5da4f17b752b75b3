import type { UpdateSnapshot } from '#bridge/contract.ts'
import type { MeetingNotifications } from '../notices/meeting-notifications.ts'
import type { Program } from '../program.ts'
import type { RecordingOverlay } from './equipment/recording-overlay.ts'
import type { MeetingEnd } from './meeting-end.ts'
import type { RecordingParts } from './recording-parts.ts'
import { recordingSnapshot } from './recording-snapshot.ts'
import type { TrayIcon } from './tray/tray-icon.ts'
import { trayCalendarView } from './tray/tray-labels.ts'
import { type TrayMenuActions, trayMenu } from './tray/tray-menu.ts'

/** Shows the state of recording wherever it can be seen. */
export function createRecordingDisplay(
  program: Program,
  parts: RecordingParts,
  {
    icon,
    menuActions,
    overlay,
    notifications,
    meetingEnd,
    updateSnapshot,
  }: {
    icon: TrayIcon
    menuActions: TrayMenuActions
    overlay: RecordingOverlay
    notifications: MeetingNotifications
    meetingEnd: MeetingEnd
    updateSnapshot: () => UpdateSnapshot
  },
) {
  const { messages } = program
  const { state, clock, controller, engine, navigate } = parts
  let liveSignal = ''

  const pushState = () => messages.push('recording-state', recordingSnapshot(parts))

  /** What was true of the recording before may not be true of the next. */
  function dropOutdated() {
    const { phase, session, error } = controller
    if (phase === 'starting' || error || state.notesSignpost?.owner !== session?.owner)
      meetingEnd.dropSignpost()
    meetingEnd.followRecording()
  }

  function tellOfPending() {
    // What the app's end only interrupts hasn't failed, and nobody could open it any more.
    if (controller.phase !== 'idle' || controller.shuttingDown) return
    // While the account changes, these may still be the other user's.
    if (notifications.owner !== controller.session?.owner) return
    const failed = controller.pending.filter((recording) => !controller.isReturning(recording))
    const items = failed.map(({ id, title, failureAt, started_at }) => ({
      id,
      title,
      event_key: `local:${id}:${failureAt || started_at || 'interrupted'}`,
    }))
    notifications.failed(items, (id) => navigate({ page: 'meetings', id }))
  }

  return {
    update() {
      if (state.quitting) return
      dropOutdated()
      tellOfPending()
      const events = controller.session ? state.agenda.items : []
      const { title, tooltip } = trayCalendarView(events, clock.now())
      icon.show({ phase: controller.phase, title, tooltip, menu: trayMenu(program, parts, menuActions) })
      overlay.update()
      pushState()
      messages.push('desktop-update-state', updateSnapshot())
    },
    /** The transcript changes all the time; the page only hears of what it shows. */
    updateLiveMeeting() {
      overlay.update()
      const { id, state: { enabled, status } = {} } = engine.liveMeeting ?? {}
      const signal = [id, enabled, status].join()
      if (signal === liveSignal) return
      liveSignal = signal
      pushState()
    },
  }
}
