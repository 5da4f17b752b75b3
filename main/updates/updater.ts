import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { App } from 'electron'
import type { AppUpdater } from 'electron-updater'
import type { UpdateSnapshot } from '#bridge/contract.ts'
import type { TextKey } from '#common/texts.ts'
import { type Clock, systemClock } from '../clock.ts'
import type { Program } from '../program.ts'
import { createStateFile } from '../state-file.ts'
import { t } from '../texts.ts'

/** What finds, checks and installs a newer version. */
export type UpdateService = Pick<
  AppUpdater,
  | 'on'
  | 'checkForUpdates'
  | 'quitAndInstall'
  | 'autoDownload'
  | 'autoInstallOnAppQuit'
  | 'disableDifferentialDownload'
  | 'disableWebInstaller'
  | 'logger'
  | 'netSession'
>

/** The updater's share; whether something is being recorded, and the app's version, are added to it. */
type UpdateState = Omit<UpdateSnapshot, 'version' | 'recording'>

/** Packing puts the feed's address beside the app. Without it there is nothing to update from. */
export const hasUpdateFeed = ({ isPackaged }: Pick<App, 'isPackaged'>) =>
  isPackaged && existsSync(join(process.resourcesPath, 'app-update.yml'))

const firstCheck = 10_000
const checkInterval = 15 * 60_000
/** How long the feed may keep silent. The service's own limit needs sockets, which Electron doesn't show it. */
const feedPatience = 120_000
/** How long an installer may take to start. */
const installerPatience = 1_000

/**
 * Keeps the app up to date: looks for newer versions, downloads them, and installs one when the user wants to restart.
 * `onChange` is called after every change of the state.
 */
export function createUpdater(
  onChange: () => void,
  { electron, platform, updateService: service }: Pick<Program, 'electron' | 'platform' | 'updateService'>,
  clock: Clock = systemClock,
) {
  const { app } = electron
  const preference = createStateFile(join(app.getPath('userData'), 'update-preferences.json'))
  const stored = preference.readAtOnce() as { automatic?: unknown } | null | undefined
  const state: Omit<UpdateState, 'label'> & { label: TextKey } = {
    enabled: service !== undefined,
    automatic: stored?.automatic !== false,
    checking: false,
    ready: false,
    installing: false,
    availableVersion: '',
    downloading: false,
    percent: null,
    failed: false,
    label: 'Check for Updates…',
  }
  /** The downloaded installer or package. */
  let packageFile = ''
  let hasInstallerFailed = false
  let isRestarting = false
  let stopWaiting = () => {}
  let stopExpecting = () => {}

  function change(changes: Partial<typeof state>) {
    Object.assign(state, changes)
    onChange()
  }

  function fail() {
    stopWaiting()
    isRestarting = false
    change({ installing: false, downloading: false, failed: true, label: 'Update Failed — Retry' })
  }

  /** A request that comes to a standstill then fails like any other. */
  function expectNews() {
    stopExpecting()
    stopExpecting = clock.after(feedPatience, () => void service?.netSession.closeAllConnections())
  }

  async function check() {
    if (!service || state.checking || state.ready || state.downloading) return
    change({ checking: true, failed: false, label: 'Checking for Updates…' })
    expectNews()
    try {
      const found = await service.checkForUpdates()
      // A download that fails is told as an error of the service, too.
      found?.downloadPromise?.catch(() => {})
    } catch {
      Object.assign(state, { failed: true, label: 'Update Check Failed — Retry' })
    }
    change({ checking: false })
  }

  /** Restarts the app as the new version. */
  function install() {
    if (!service || !state.ready || state.installing) return
    if (!existsSync(packageFile)) {
      // The system or another program has removed it: the next attempt downloads it again.
      state.ready = false
      return fail()
    }
    hasInstallerFailed = false
    change({ installing: true, failed: false, label: 'Restarting to Update…' })
    try {
      service.quitAndInstall(false, true)
    } catch {
      return fail()
    }
    // After an installer that couldn't start, the service ignores the next attempt without a word. A Mac, however,
    // takes its time: it checks the package first.
    if (state.installing && platform !== 'darwin') stopWaiting = clock.after(installerPatience, fail)
  }

  function follow(service: UpdateService) {
    Object.assign(service, {
      autoDownload: true,
      autoInstallOnAppQuit: false,
      disableDifferentialDownload: true,
      disableWebInstaller: true,
      logger: { info() {}, warn: console.warn, error: console.error },
    } satisfies Partial<UpdateService>)
    service.on('update-not-available', () =>
      change({
        availableVersion: '',
        downloading: false,
        percent: null,
        failed: false,
        label: 'Up to Date — Check Again',
      }),
    )
    service.on('update-available', ({ version }) => {
      expectNews()
      change({
        availableVersion: version,
        downloading: true,
        percent: null,
        failed: false,
        label: 'Downloading Update…',
      })
    })
    service.on('download-progress', ({ percent }) => {
      if (!state.downloading || state.ready) return
      expectNews()
      change({ percent: Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : null })
    })
    service.on('update-downloaded', ({ version, downloadedFile }) => {
      packageFile = downloadedFile
      change({
        ready: true,
        downloading: false,
        percent: 100,
        failed: false,
        availableVersion: version,
        label: 'Restart to Update ({{v0}})',
      })
    })
    service.on('error', () => {
      hasInstallerFailed ||= state.installing
      fail()
    })

    // On Windows the app quits even when the installer couldn't start. It then stays, as nothing would come after it.
    let staysOpen = false
    electron.autoUpdater.on('before-quit-for-update', () => {
      stopWaiting()
      staysOpen = hasInstallerFailed && platform !== 'darwin'
      isRestarting = !staysOpen
    })
    app.on('before-quit', (event) => {
      if (staysOpen) event.preventDefault()
      staysOpen = false
    })

    const checkInBackground = () => {
      if (state.automatic) void check()
    }
    const timers = [clock.after(firstCheck, checkInBackground), clock.every(checkInterval, checkInBackground)]
    app.on('will-quit', () => {
      for (const stop of timers) stop()
    })
  }

  if (service) follow(service)

  return {
    state: (): UpdateState => ({
      ...state,
      label: t(state.label as string, { v0: state.availableVersion }),
    }),
    check,
    /** Rejects when the choice can't be stored; the one before then stays. */
    async setAutomatic(automatic: boolean) {
      await preference.write({ automatic })
      change({ automatic })
      if (automatic) void check()
    },
    install,
    /** The app is about to end for the update. Until then its windows hide when they are closed, and live on. */
    isRestarting: () => isRestarting,
  }
}

export type Updater = ReturnType<typeof createUpdater>
