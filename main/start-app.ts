import { isLocaleCode, resolveLocale } from '#common/locales.ts'
import type { Addresses } from './addresses.ts'
import { BrowserAuth } from './browser-auth.ts'
import type { Electron } from './launch-app.ts'
import { registerLoginItemOnce } from './login-item.ts'
import type { MainWindow } from './main-window.ts'
import type { OutsideLinks } from './outside-links.ts'
import { createPageMessages } from './page-messages.ts'
import { refusal } from './refusals.ts'
import { addSettingsMenuItem } from './settings-menu-item.ts'
import { setLocale } from './texts.ts'

export type StartOptions = {
  electron: Electron
  platform: NodeJS.Platform
  addresses: Addresses
  iconFile: string
  mainWindow: MainWindow
  outsideLinks: OutsideLinks
}

/** Starts the main process's services, each with the calls that it answers, and then opens the window. */
export function startApp({
  electron: { app, ipcMain, Menu, MenuItem },
  platform,
  addresses: { apiUrl, webAppUrl },
  iconFile,
  mainWindow,
  outsideLinks,
}: StartOptions) {
  const messages = createPageMessages({ ipcMain, page: mainWindow.page, refusal })

  registerLoginItemOnce(app, platform)

  setLocale(resolveLocale('system', app.getPreferredSystemLanguages()))
  messages.answer('app-locale', (locale) => {
    if (!isLocaleCode(locale)) throw new Error('Invalid app locale')
    setLocale(locale)
  })

  if (platform === 'darwin') {
    app.setActivationPolicy('regular')
    if (!app.isPackaged) app.dock?.setIcon(iconFile)
    void app.dock?.show()
    addSettingsMenuItem({
      Menu,
      MenuItem,
      openSettings() {
        showWindow()
        messages.push('open-settings')
      },
    })
  }

  // Made at the first sign-in: a build without the web app's address must still start.
  let browserAuth: BrowserAuth | undefined
  messages.answer('auth-sign-in', (request) => {
    if (!webAppUrl) throw new Error('Browser sign-in URL is not configured for this build')
    browserAuth ??= new BrowserAuth(webAppUrl, outsideLinks.open, mainWindow.bringToFront)
    return browserAuth.start(request)
  })
  messages.answer('auth-cancel', () => browserAuth?.cancel())
  app.on('before-quit', () => browserAuth?.cancel())

  messages.answer('config', () => ({ apiUrl, version: app.getVersion() }))
  messages.answer('open-external', outsideLinks.open)

  mainWindow.open()
  app.on('activate', showWindow)

  /** On a Mac the app runs on without its window. */
  function showWindow() {
    if (mainWindow.page()) mainWindow.show()
    else mainWindow.open()
  }
}
