/*
 * Wires up the main process in one pass, in which some services hand functions to later ones. The
 * browser's `leaveBrowser` goes to the recording tray, whose `isReading` goes to the notifications
 * and whose `isQuitting` goes to the window. `recordFromWeb` is returned to the caller.
 */
import { followLanguage } from './app-language.ts'
import { registerBrowser } from './cloud-browser/register-browser.ts'
import { serveConnectorReturn } from './connector-return.ts'
import { registerDownloads } from './downloads.ts'
import { registerLoginItemOnce } from './login-item.ts'
import { settleOnMac } from './mac-app.ts'
import { registerMessageNotifications } from './notices/message-notifications.ts'
import type { Program } from './program.ts'
import { createRecordingTray } from './recording/recording-tray.ts'
import { serveBrowserSignIn } from './sign-in/browser-sign-in.ts'

/** Starts the main process's services, each with the calls that it answers, and then opens the window. */
export function startApp(program: Program) {
  const { electron, platform, addresses, mainWindow, messages, outsideLinks, onSession } = program
  const { app } = electron

  registerLoginItemOnce(app, platform)
  followLanguage(program)
  settleOnMac(program)
  // Registers the running executable for the scheme; unpackaged, that would be the bare Electron
  // program.
  if (app.isPackaged) app.setAsDefaultProtocolClient('korvel-bots')
  serveBrowserSignIn(program)
  messages.answer('config', () => ({ apiUrl: addresses.apiUrl, version: app.getVersion() }))
  messages.answer('open-external', outsideLinks.open)
  serveConnectorReturn(program)
  const { leaveBrowser } = registerBrowser(program)
  registerDownloads(program)
  const { isQuitting, isReading, recordFromWeb } = createRecordingTray(program, {
    ready: onSession,
    leaveBrowser,
  })
  registerMessageNotifications(program, { isReading })

  // Comes after the services above, so their calls are registered before the page can ask.
  mainWindow.open(isQuitting)
  // macOS emits this, for example, when the Dock icon is clicked.
  app.on('activate', mainWindow.show)
  return { recordFromWeb }
}
