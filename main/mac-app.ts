import type { Program } from './program.ts'
import { addSettingsMenuItem } from './settings-menu-item.ts'

/** Gives the app its place among a Mac's other apps: an icon in the Dock, and "Settings…" in its menu. */
export function settleOnMac({ electron, platform, file, mainWindow, messages }: Program) {
  if (platform !== 'darwin') return
  const { app } = electron
  app.setActivationPolicy('regular')
  if (!app.isPackaged) app.dock?.setIcon(file('assets/icon.png'))
  void app.dock?.show()
  addSettingsMenuItem({
    ...electron,
    openSettings() {
      mainWindow.show()
      messages.push('open-settings')
    },
  })
}
