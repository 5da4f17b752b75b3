import type { BrowserWindow } from 'electron'
import type { Clock } from '../clock.ts'
import type { Electron } from '../program.ts'

/** For the page to give the browser back. What takes longer is made up for at the next start. */
const leavingTime = 1_000

/**
 * A bot can't go on while its user controls its browser. Quitting therefore closes that window first, which gives the
 * browser back as ever, and ends the app a moment later. Only an update's restart doesn't wait.
 */
export function leaveBeforeQuit(
  { app, autoUpdater }: Pick<Electron, 'app' | 'autoUpdater'>,
  clock: Clock,
  controlledWindow: () => BrowserWindow | undefined,
) {
  let isHeld = false
  let isRestarting = false
  autoUpdater.on('before-quit-for-update', () => {
    isRestarting = true
  })
  app.on('before-quit', (event) => {
    const window = isHeld || isRestarting ? undefined : controlledWindow()
    isHeld = false
    isRestarting = false
    if (!window) return
    event.preventDefault()
    isHeld = true
    window.close()
    clock.after(leavingTime, () => app.quit())
  })
}
