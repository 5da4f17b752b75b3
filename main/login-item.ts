import { closeSync, openSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { App } from 'electron'

/**
 * Lets the system open the app at login: once for each installation, so that a user who switches it off is
 * not overruled.
 */
export function registerLoginItemOnce(
  app: Pick<App, 'isPackaged' | 'getPath' | 'setLoginItemSettings'>,
  platform: NodeJS.Platform = process.platform,
  warn: (text: string, error: unknown) => void = console.warn,
) {
  if (!app.isPackaged || (platform !== 'darwin' && platform !== 'win32')) return
  const marker = join(app.getPath('userData'), 'login-item-initialized')
  try {
    closeSync(openSync(marker, 'wx', 0o600))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
      warn('Could not persist login-item initialization', error)
    }
    return
  }
  try {
    app.setLoginItemSettings({ openAtLogin: true })
  } catch (error) {
    try {
      rmSync(marker)
    } catch {
      // The app then never asks again, which is better than failing to start.
    }
    warn('Could not register Tandelo to launch at login', error)
  }
}
