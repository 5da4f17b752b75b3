import type { Menu as ElectronMenu, MenuItem as ElectronMenuItem } from 'electron'
import { subscribeLocale, t } from './texts.ts'

/** Puts "Settings…" where a Mac user looks for it: into the app's own menu, below its "About" item. */
export function addSettingsMenuItem({
  Menu,
  MenuItem,
  openSettings,
}: {
  Menu: Pick<typeof ElectronMenu, 'getApplicationMenu' | 'setApplicationMenu'>
  MenuItem: typeof ElectronMenuItem
  openSettings: () => void
}) {
  const menu = Menu.getApplicationMenu()
  const appMenu = menu?.items[0]?.submenu
  if (!appMenu) return
  const item = new MenuItem({ label: t('Settings…'), accelerator: 'Command+,', click: openSettings })
  appMenu.insert(2, item)
  appMenu.insert(3, new MenuItem({ type: 'separator' }))
  Menu.setApplicationMenu(menu)
  subscribeLocale(() => {
    item.label = t('Settings…')
    Menu.setApplicationMenu(menu)
  })
}
