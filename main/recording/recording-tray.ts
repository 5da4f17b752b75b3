/*
 * Builds the parts of desktop recording and wires them to one another, mostly through callbacks
 * that are called later. Engine, controller, state and detection meet in one `parts` object, which
 * the commands, the display and the page's bridge receive. The agenda is read on its own slower
 * interval, and also on a press of the icon, after a save and once a session is ready. Since
 * several parts need each other, the order of construction matters: a callback may name a constant
 * from further down, but may not run before that constant exists.
 */
import { join } from 'node:path'
import { systemClock } from '../clock.ts'
import { showAppNotice } from '../notices/app-notice.ts'
import { MeetingNotifications } from '../notices/meeting-notifications.ts'
import { createSystemNotices } from '../notices/system-notices.ts'
import type { Program } from '../program.ts'
import { subscribeLocale, t } from '../texts.ts'
import { serveUpdates } from '../updates/update-bridge.ts'
import { createUpdater } from '../updates/updater.ts'
import { createAgendaRefresh } from './agenda-refresh.ts'
import { noteCaptureStatus, noteUnexpectedStop } from './capture-status.ts'
import { createLiveMeetingRequests } from './commands/live-meeting-requests.ts'
import { createRecordFromWeb } from './commands/record-from-web.ts'
import { serveRecording } from './commands/recording-bridge.ts'
import { createStart } from './commands/start-recording.ts'
import { createWidgetCommands } from './commands/widget-commands.ts'
import { createMeetingEnd } from './meeting-end.ts'
import { createCredentials, RecordingAuthRequests } from './recording-auth-requests.ts'
import { RecordingController } from './recording-controller.ts'
import { createRecordingDisplay } from './recording-display.ts'
import { createRecordingFolders } from './recording-folders.ts'
import type { RecordingParts } from './recording-parts.ts'
import { holdQuit } from './recording-quit.ts'
import { recordingSnapshot } from './recording-snapshot.ts'
import { createRecordingState } from './recording-state.ts'
import { createRemoteRemoval } from './remove-meeting.ts'
import { createSessionHandover } from './session-handover.ts'
import { createTrayIcon } from './tray/tray-icon.ts'

/** How often the minutes until the next meeting are counted anew. */
const updateInterval = 15_000
/**
 * Reading the calendar takes a request, while counting minutes doesn't: there are twenty updates
 * to one reading.
 */
const agendaInterval = 5 * 60_000

/**
 * Puts desktop recording together: the engine of this system, the tray's icon, the overlay, and what the page asks.
 * Every change of any of them ends in one `update`, which shows it everywhere.
 */
export function createRecordingTray(
  program: Program,
  { ready, leaveBrowser }: { ready: () => void; leaveBrowser: () => Promise<void> | undefined },
) {
  const { electron, platform, addresses, mainWindow, messages, equipment } = program
  const { app } = electron
  const { apiUrl } = addresses
  const clock = systemClock
  const state = createRecordingState()
  const icon = createTrayIcon(program, clock)

  const authRequests = new RecordingAuthRequests(
    (request) => messages.push('recording-auth-request', request),
    clock,
  )

  // The owner is looked up at each call, because `controller` is declared further down and its
  // session changes over time.
  const recordingCredentials = createCredentials(authRequests, () => controller.session?.owner)

  const { forget, removeRemote } = createRemoteRemoval(apiUrl, fetch)
  const folders = createRecordingFolders({
    root: join(app.getPath('userData'), 'recordings'),
    now: clock.now,
    // Credentials are asked for the owner that the folders name, not for whoever is signed in now.
    // If that request rejects, no deletion is sent.
    forget: async (id, owner) => forget(id, await recordingCredentials(owner, false)),
    sync: (directory, recording, signal) =>
      equipment.syncRecording(directory, recording, { apiUrl, credentials: recordingCredentials, signal }),
  })
  // The engine comes before the display, the overlay and `parts`, so its callbacks reach them
  // through arrows or methods. An engine that called one of these while it is still being created
  // would hit an uninitialised constant and throw.
  const engine = equipment.createEngine({
    apiUrl,
    folders,
    recordingCredentials,
    onLiveChanged: () => display.updateLiveMeeting(),
    onAudioLevel: (level) => overlay.audioLevel(level),
    onVideoStopped: update,
    onCaptureStatus(status) {
      noteCaptureStatus(parts, status)
      update()
    },
    onUnexpectedStop: (error) => noteUnexpectedStop(parts, error),
  })

  const controller: RecordingController = new RecordingController({
    engine,
    folders,
    clock,
    changed: update,
    // Not awaited, so that a slow calendar doesn't hold up the controller after a save.
    saved: () => void refreshAgenda(),
    removeRemote,
    // The detector and `following` are cleared together, so that the state doesn't go on following
    // a meeting whose recording has reached its limit.
    onLimit() {
      parts.detection.detector.cancel()
      state.following = { phase: 'none' }
    },
  })

  const parts: RecordingParts = {
    platform,
    apiUrl,
    clock,
    state,
    controller,
    engine,
    detection: equipment.detection,
    access: equipment.access,
    update,
    // The window is shown before the page is told where to go, so the target opens in view.
    navigate(target) {
      mainWindow.show()
      messages.push('recording-navigate', target)
    },
    isInstalling: () => updater.state().installing,
  }
  const starting = createStart(parts, (reason) => tell({ title: t('Recording did not start'), body: reason }))
  // Meeting end and commands need each other. The arrow looks `commands` up only when a stop is
  // due, while the next line can take the finished `meetingEnd`.
  const meetingEnd = createMeetingEnd(parts, () => commands.run('stop'))
  const commands = createWidgetCommands(parts, { starting, meetingEnd })
  const live = createLiveMeetingRequests(parts, {
    isChatOpen: () => overlay.isChatOpen(),
    tellUnsent(question, recording) {
      const body = question || t('Attached files')
      tell({ title: t('Message didn’t send. Please try again.'), body }, recording)
    },
  })
  const overlay = equipment.createOverlay({
    state: () => recordingSnapshot(parts),
    command: commands.run,
    configure: commands.configure,
    question: live.question,
    upload: live.upload,
    answersAreSeen: () => engine.liveMeeting?.answersAreSeen(),
    endPromptReady: meetingEnd.promptIsShown,
  })

  const notifications = new MeetingNotifications((notice) => showAppNotice(program, notice), program)
  const notices = createSystemNotices(electron)
  // Before the quit is held: whether the app stays open for want of an installer is the updater's to say.
  const updater = createUpdater(update, program)
  /** In the window or, while that isn't in front, wherever the system has its notices. */
  function tell(notice: { title: string; body: string }, id = '') {
    // Nobody signed in is written as an empty owner. The system's notice gets neither owner nor
    // id, and choosing it just brings the window up.
    const owner = controller.session?.owner ?? ''
    if (!showAppNotice(program, { ...notice, owner, id })) notices.show(notice, { choose: mainWindow.show })
  }
  // Wider than the phase alone: preparation before a start and a recording that is still active
  // count too, and either keeps the updater informed that recording is under way.
  const isRecording = () => state.preparing || controller.phase !== 'idle' || controller.active !== null
  const refreshAgenda = createAgendaRefresh(parts, notifications)
  icon.onPress(() => void refreshAgenda())
  const display = createRecordingDisplay(program, parts, {
    icon,
    menuActions: { run: commands.run, start: () => starting.start(), updater },
    overlay,
    notifications,
    meetingEnd,
    updateSnapshot: serveUpdates(program, updater, isRecording),
  })
  // A hoisted declaration, so that the engine, the controller and the updater could be given it
  // above. It can run only from here on, once `display` exists.
  function update() {
    display.update()
  }

  // Building this list also starts things: the locale subscription, both intervals and the watch
  // for meetings begin here, and what they return is their undo. The arrows wait until `end` runs
  // the list from top to bottom.
  const endings = [
    subscribeLocale(update),
    clock.every(updateInterval, update),
    clock.every(agendaInterval, () => void refreshAgenda()),
    () => state.agendaRequest?.abort(),
    icon.destroy,
    equipment.watchMeetings(parts, { starting, meetingEnd }),
    meetingEnd.dropSignpost,
    overlay.destroy,
    () => notifications.clear(),
    notices.closeAll,
    // A source that was chosen, but never recorded.
    () => engine.audioOnly(),
  ]
  const quit = holdQuit({
    app,
    controller,
    // The app is back at once after an update, and gives the browser back then.
    leaveBrowser: () => (updater.isRestarting() ? undefined : leaveBrowser()),
    tell() {
      const { active, sending } = controller
      const notice = {
        title: t('Saving recording…'),
        body: t('Tandelo closes once your recording is saved.'),
      }
      // Names the active recording or else the first one being sent; with neither, `id` falls back
      // to an empty string. `tell` is the function above here, since a method's name isn't in
      // scope within its own body.
      tell(notice, active?.id ?? sending[0])
    },
    end() {
      // Set before the endings run, so that anything they set off already finds the app quitting.
      state.quitting = true
      for (const end of endings) end()
    },
  })

  serveRecording(program, parts, {
    starting,
    commands,
    live,
    authRequests,
    setSession: createSessionHandover(parts, {
      fetch,
      switchOwner: (owner) => notifications.setOwner(owner),
      ready() {
        void refreshAgenda()
        ready()
      },
    }),
    refreshAgenda,
  })
  // Shows the first state at once; otherwise icon and overlay could wait up to 15 seconds for the
  // interval.
  update()

  return {
    isQuitting: () => quit.isQuitting() || updater.isRestarting(),
    /** The user reads this message in the overlay. */
    isReading: (bot: string, message: string) => overlay.isChatOpen() && live.isAnswer(bot, message),
    recordFromWeb: createRecordFromWeb(program, parts, { starting, refreshAgenda }),
  }
}
