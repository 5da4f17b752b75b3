import type { Program } from '../program.ts'
import { BrowserAuth } from './browser-auth.ts'

/** Lets the page sign its user in through the system's browser. */
export function serveBrowserSignIn({
  electron: { app },
  addresses: { webAppUrl },
  mainWindow,
  messages,
  outsideLinks,
}: Program) {
  // Made at the first sign-in: a build without the web app's address must still start.
  let browserAuth: BrowserAuth | undefined
  messages.answer('auth-sign-in', (request) => {
    if (!webAppUrl) throw new Error('Browser sign-in URL is not configured for this build')
    browserAuth ??= new BrowserAuth(webAppUrl, outsideLinks.open, mainWindow.bringToFront)
    return browserAuth.start(request)
  })
  messages.answer('auth-cancel', () => browserAuth?.cancel())
  app.on('before-quit', () => browserAuth?.cancel())
}
