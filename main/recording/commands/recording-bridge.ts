/*
 * Connects the main window's messages to the code that records. Handlers that act on a recording
 * first ask for a session, then hand over to the starter, the shared commands or the controller,
 * and answer with a snapshot taken afterwards, so the page sees the state its request led to.
 * Session, settings and theme messages are answered without that check.
 */
import type { Program } from '../../program.ts'
import { t } from '../../texts.ts'
import type { RecordingAuthRequests } from '../recording-auth-requests.ts'
import type { RecordingParts } from '../recording-parts.ts'
import { recordingSnapshot } from '../recording-snapshot.ts'
import type { LiveMeetingRequests } from './live-meeting-requests.ts'
import type { Starting } from './start-recording.ts'
import type { WidgetCommands } from './widget-commands.ts'

/** Commands that the main window shares with the overlay and the tray's menu. */
const shared = new Set(['stop', 'cancel', 'pause', 'resume', 'video-on', 'video-off'])

/** Answers what the main window's page asks about recording. */
export function serveRecording(
  { messages, equipment }: Pick<Program, 'messages' | 'equipment'>,
  parts: RecordingParts,
  {
    starting,
    commands,
    live,
    authRequests,
    setSession,
    refreshAgenda,
  }: {
    starting: Starting
    commands: WidgetCommands
    live: LiveMeetingRequests
    authRequests: RecordingAuthRequests
    setSession: (token: unknown) => Promise<void>
    refreshAgenda: () => Promise<void>
  },
) {
  const { state, controller, update } = parts

  function requireSession() {
    if (!controller.session) throw new Error(t('Sign in before recording a meeting.'))
  }

  // Shared commands go first and never reach the switch. What a command returns is dropped by the
  // handler; only its failure gets through to the page.
  async function run(command: string, video: unknown) {
    if (shared.has(command)) return commands.run(command)
    switch (command) {
      case 'show':
        return update()
      case 'dismiss-permissions':
        state.permissionStart = null
        return
      case 'retry-start':
        return starting.retryStart()
      case 'start':
        // `video` comes from the page as unknown, so its type is checked at run time. Left out, it
        // is false by the handler's default, and 'start' passes `{ video: false }`.
        if (typeof video !== 'boolean') throw new Error(t('Invalid recording mode'))
        return starting.start({ video })
      default:
        throw new Error(t('Invalid recording command'))
    }
  }

  // Refuses an id that isn't among the pending recordings, and every id during an installation.
  function requirePending(id: string) {
    if (parts.isInstalling() || !controller.pending.some((recording) => recording.id === id))
      throw new Error(t('Pending recording unavailable.'))
  }

  messages.answer('recording-session', (token) => {
    // It comes first of all from a page that has just been loaded.
    authRequests.repeat()
    return setSession(token)
  })
  messages.answer('recording-auth-response', (id, owner, token) => authRequests.answer(id, owner, token))
  messages.answer('recording-state', () => {
    requireSession()
    return recordingSnapshot(parts)
  })
  messages.answer('recording-command', async (command, video = false) => {
    requireSession()
    await run(command, video)
    return recordingSnapshot(parts)
  })
  messages.answer('recording-remove', async (id) => {
    requireSession()
    if (parts.isInstalling()) throw new Error(t('Pending recording unavailable.'))
    await controller.remove(id)
    return recordingSnapshot(parts)
  })
  messages.answer('recording-retry', async (id) => {
    requireSession()
    requirePending(id)
    await controller.retry(id)
    return recordingSnapshot(parts)
  })
  // Signed out, this does nothing instead of throwing, so a page may ask at any time.
  messages.answer('recording-refresh', async () => {
    if (controller.session) await refreshAgenda()
  })
  // A request without an id passes here but fails in `live.snapshot`, which looks for a meeting
  // whose id is ''.
  messages.answer('recording-live-snapshot', (request) => {
    requireSession()
    return live.snapshot(request)
  })
  messages.answer('capture-defaults', equipment.settings.captureDefaults)
  messages.answer('recording-access', equipment.access.recordingAccess)
  messages.answer('recording-permission', equipment.settings.requestRecordingPermission)
  messages.answer('permission-guide-dismiss', async () => equipment.access.closePermissionGuide())
  // Only the two known themes get into the shared state; `update` runs after the change so that it
  // works with the new one.
  messages.answer('app-theme', (theme) => {
    if (theme !== 'light' && theme !== 'dark') throw new Error('Invalid theme')
    state.theme = theme
    update()
  })
}
