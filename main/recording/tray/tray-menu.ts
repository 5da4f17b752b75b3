/*
 * Builds the tray menu as plain item data from the state at the moment of the call. Without a
 * session it stops at a short sign-in menu; with one it joins the recording, calendar and settings
 * groups and passes their labels through `trayMenuLabel` at the end. A click may come long after
 * the build, so recording commands carry the id seen then, calendar events are looked up again and
 * the update check is repeated.
 */
import type { MenuItemConstructorOptions } from 'electron'
import type { WidgetCommand } from '#bridge/contract.ts'
import type { CalendarEvent } from '#common/records/calendar.ts'
import type { Program } from '../../program.ts'
import { t } from '../../texts.ts'
import type { Updater } from '../../updates/updater.ts'
import type { RecordingParts } from '../recording-parts.ts'
import { endOf, trayCalendarLabel, trayCalendarView, trayEventUrl, trayMenuLabel } from './tray-labels.ts'

type Item = MenuItemConstructorOptions
/**
 * The click handlers discard the promises of `run` and `start`, so a failure has to be dealt with
 * inside them.
 */
export type TrayMenuActions = {
  run: (command: WidgetCommand, recording?: string) => Promise<unknown>
  start: () => Promise<unknown>
  updater: Pick<Updater, 'state' | 'check' | 'install'>
}

const separator: Item = { type: 'separator' }
const note = (label: string): Item => ({ label, enabled: false })

/** The tray's menu as it is right now. */
export function trayMenu(program: Program, parts: RecordingParts, actions: TrayMenuActions): Item[] {
  const { electron, mainWindow } = program
  const { controller } = parts
  const quit: Item = { label: t('Quit'), click: () => electron.app.quit() }
  if (!controller.session) {
    return [
      { label: t('Sign in to Tandelo'), click: () => mainWindow.show() },
      note(t('Sign in to start recording')),
      separator,
      quit,
    ]
  }
  const items = [
    ...recordingItems(program, parts, actions),
    ...(controller.error ? [separator, note(controller.error)] : []),
    separator,
    ...calendarItems(program, parts),
    separator,
    { label: t('Open Tandelo'), click: () => mainWindow.show() },
    { label: t('Settings'), submenu: settingsItems(program, parts, actions) },
    quit,
  ]
  return items.map(withLabelThatFits)
}

/**
 * Goes down through nested submenus. The conditional spreads keep a missing label missing, so a
 * separator stays a bare `{ type: 'separator' }`. A submenu is carried over only when it is an
 * array, the one form built here.
 */
function withLabelThatFits({ label, submenu, ...item }: Item): Item {
  return {
    ...item,
    ...(label !== undefined && { label: trayMenuLabel(label) }),
    ...(Array.isArray(submenu) && { submenu: submenu.map(withLabelThatFits) }),
  }
}

function recordingItems(
  { electron: { nativeImage }, platform, file }: Program,
  { controller, navigate, isInstalling }: RecordingParts,
  { run, start }: TrayMenuActions,
): Item[] {
  // The menu may still be open when another recording runs.
  const recording = controller.active?.id
  // Binds the action to the id read at build time: if A was active then and B is by the click,
  // `stop` still names A.
  const command = (label: string, action: WidgetCommand): Item => ({
    label,
    click: () => void run(action, recording),
  })
  const icon = (name: string) => {
    const image = nativeImage.createFromPath(file(`assets/tray${name}Template.png`))
    image.setTemplateImage(true)
    return image
  }
  // Shared by the bot-free and in-person entries, which both call the same `start`. On Linux these
  // two are greyed out, while the entry that opens the invitation page isn't.
  const record = {
    enabled: platform === 'darwin' || platform === 'win32',
    click: () => void start(),
  }
  const newMeeting: Item = {
    label: t('New Meeting'),
    icon: icon('Record'),
    enabled: !isInstalling(),
    submenu: [
      { label: t('Online (Bot-free)'), icon: icon('OnlineBotFree'), ...record },
      { label: t('In-person'), icon: icon('Mic'), ...record },
      {
        label: t('Online (Tandelo joins)'),
        icon: icon('OnlineTandelo'),
        click: () => navigate({ page: 'invite-meeting' }),
      },
    ],
  }

  // New Meeting is missing while a recording starts, runs, pauses or stops; `idle` falls to
  // `default`.
  switch (controller.phase) {
    case 'recording':
    case 'paused': {
      const isPaused = controller.phase === 'paused'
      return [
        note(isPaused ? t('Recording paused') : t('Recording')),
        isPaused ? command(t('Resume'), 'resume') : command(t('Pause'), 'pause'),
        command(t('Stop and Save Recording'), 'stop'),
        command(t('Cancel Recording'), 'cancel'),
      ]
    }
    case 'starting':
      return [note(t('Starting recording…'))]
    case 'stopping':
      return [note(t('Stopping recording…'))]
    case 'uploading':
      // An hour of recording takes its time; the next meeting doesn't wait for it.
      return [note(t('Saving recording…')), newMeeting]
    default:
      return [newMeeting]
  }
}

function calendarItems(
  { outsideLinks }: Program,
  { state, clock, navigate, update }: RecordingParts,
): Item[] {
  const { today } = trayCalendarView(state.agenda.items, clock.now())
  const status = state.calendarStatus ? t(state.calendarStatus) : ''
  // With no events, a status takes the place of the usual sentence; with events, it is appended
  // below them.
  if (today.length === 0) return [note(t('Today')), note(status || t('No calendar events today'))]

  async function open(shown: CalendarEvent) {
    // The menu stays as it is while its labels do, but an event may have got another link since.
    const event =
      state.agenda.items.find(({ id, start }) => id === shown.id && start === shown.start) ?? shown
    const address = trayEventUrl(event)
    if (!address) return navigate({ page: 'meetings' })
    try {
      await outsideLinks.open(address)
    } catch {
      // Kept untranslated, because `calendarItems` passes it through `t` on the next build.
      state.calendarStatus = 'Unable to open calendar event'
      update()
    }
  }
  // Past events stay listed but disabled; one that ends exactly at `clock.now()` already counts as
  // past.
  return [
    note(t('Today')),
    ...today.map((event) => ({
      label: trayCalendarLabel(event),
      enabled: endOf(event) > clock.now(),
      click: () => void open(event),
    })),
    ...(status ? [note(status)] : []),
  ]
}

function settingsItems(
  { electron: { systemPreferences }, platform }: Program,
  { state, controller, navigate }: RecordingParts,
  { updater }: TrayMenuActions,
): Item[] {
  // A function, since it is asked at build time for `enabled` and again on the click. The phase
  // has to be `idle`, so `uploading` blocks an update although it allows a new meeting.
  const canUpdate = () => {
    const { checking, installing } = updater.state()
    const isIdle = !state.preparing && controller.phase === 'idle' && !controller.active
    return !checking && !installing && isIdle
  }
  const update: Item = {
    label: updater.state().label,
    enabled: canUpdate(),
    click() {
      // A recording may have begun while the menu was open.
      if (!canUpdate()) return
      if (updater.state().ready) updater.install()
      else void updater.check()
    },
  }
  return [
    { label: t('Meeting Settings…'), click: () => navigate({ page: 'settings-meetings' }) },
    ...(platform === 'darwin'
      ? [
          {
            label: t('Meeting Detection Access…'),
            // `true` lets macOS show its own prompt when access isn't granted yet.
            click: () => void systemPreferences.isTrustedAccessibilityClient(true),
          },
        ]
      : []),
    { label: t('Recording Permissions…'), click: () => navigate({ page: 'permissions' }) },
    { label: t('Connect Calendar…'), click: () => navigate({ page: 'calendar' }) },
    ...(updater.state().enabled ? [separator, update] : []),
  ]
}
