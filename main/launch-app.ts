/*
 * Brings the app up in two phases. At once it settles the data folder, takes the instance lock,
 * and connects the window, the links and the app's events; when Electron is ready, startApp builds
 * the rest. Links may arrive in either phase: DesktopLinks keeps the newest request and offers it
 * again when the page loads or onSession fires. recordFromWeb joins the phases, since requests
 * count as not taken until it is set.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopChannels } from '#bridge/contract.ts'
import type { BuildSettings } from '#common/build-settings.ts'
import { findAddresses } from './addresses.ts'
import { appIdentity } from './app-identity.ts'
import { DesktopLinks } from './desktop-links.ts'
import { createMainWindow } from './main-window.ts'
import { createNotificationPreference } from './notices/notification-preference.ts'
import { createOutsideLinks } from './outside-links.ts'
import type { Electron } from './program.ts'
import type { createEquipment } from './recording/equipment/create-equipment.ts'
import { refusal } from './refusals.ts'
import { startApp } from './start-app.ts'
import { createStateFile } from './state-file.ts'
import { hasUpdateFeed, type UpdateService } from './updates/updater.ts'
import { createWindowMessages } from './window-messages.ts'

/**
 * What depends on the machine and the build, passed in so that tests can choose it.
 */
type Surroundings = {
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  settings: BuildSettings
  /** Makes what meetings are recorded with. */
  createEquipment: typeof createEquipment
  /** Made only in builds that have a feed of newer versions. */
  createUpdateService?: () => UpdateService
}

/** What must happen before the runtime is ready: who the app is, and whether it runs already. */
export function launchApp(
  electron: Electron,
  { env, platform, settings, createEquipment, createUpdateService }: Surroundings,
) {
  const { app } = electron
  const { isPackaged } = app

  const identity = appIdentity({ isPackaged, env })
  const userData = join(app.getPath('appData'), identity.folder)
  mkdirSync(userData, { recursive: true })
  // Before anything reads it: the instance lock and every stored file live there.
  app.setPath('userData', userData)
  app.setName(identity.name)
  // Windows uses this id to attribute notifications and taskbar entries to the app.
  if (platform === 'win32') app.setAppUserModelId('app.korvelbots.desktop')

  // The app that holds the lock gets a second-instance event with this process's arguments. The
  // return matters, because quit() doesn't stop the code that follows.
  if (!app.requestSingleInstanceLock()) {
    app.quit()
    return
  }

  const file = (path: string) => join(app.getAppPath(), path)
  const addresses = findAddresses({
    isPackaged,
    env,
    settings,
    pageFile: file('out/renderer/index.html'),
  })
  const outsideLinks = createOutsideLinks(electron)
  const mainWindow = createMainWindow({
    ...electron,
    platform,
    pageUrl: addresses.pageUrl,
    bridgeScript: file('out/bridge/index.cjs'),
    iconFile: file('assets/icon.png'),
    follow: outsideLinks.follow,
    // links is declared further down, which works because this runs on a later load and not while
    // the window is being created.
    onLoad: () => void links.flush(),
  })
  /** Takes what links ask for once the window is there. */
  let recordFromWeb: ReturnType<typeof startApp>['recordFromWeb'] | undefined
  // Reads the variable at each request. False keeps the request pending in DesktopLinks, so a link
  // that comes too early isn't lost before it expires.
  const links = new DesktopLinks(mainWindow.bringToFront, async (owner, eventId) =>
    recordFromWeb ? recordFromWeb(owner, eventId) : false,
  )
  // Other arguments, such as the program's own path, are passed over.
  const receiveAll = (args: readonly string[]) => {
    for (const argument of args) if (argument.startsWith('korvel-bots:')) links.receive(argument)
  }

  const messages = createWindowMessages<DesktopChannels>({ ...electron, page: mainWindow.page, refusal })

  const notificationPreference = createNotificationPreference(
    createStateFile(join(userData, 'notification-preferences.json')),
  )

  // macOS delivers links by this event, possibly before the app is ready, so the listener can't
  // wait for that.
  app.on('open-url', (event, address) => {
    event.preventDefault()
    links.receive(address)
  })
  app.on('second-instance', (_event, args) => {
    mainWindow.bringToFront()
    receiveAll(args)
  })
  // A link that started this very process stands in its own arguments.
  receiveAll(process.argv)
  // Electron quits by itself when nobody listens to this event; on a Mac the app stays without
  // windows.
  app.on('window-all-closed', () => {
    if (platform !== 'darwin') app.quit()
  })
  app
    .whenReady()
    .then(() => {
      const started = startApp({
        electron,
        platform,
        addresses,
        file,
        mainWindow,
        messages,
        outsideLinks,
        equipment: createEquipment({ electron, platform, env, file }),
        notificationPreference,
        updateService: createUpdateService && hasUpdateFeed(app) ? createUpdateService() : undefined,
        onSession: () => void links.flush(),
      })
      recordFromWeb = started.recordFromWeb
    })
    .catch((error) => {
      console.error('Tandelo could not start.', error)
      // Unlike quit(), exit() doesn't ask the windows to close, and this app's window answers a
      // close by hiding.
      app.exit(1)
    })
}
