import { app } from './app.ts'
import { windows } from './windows.ts'

type Template = Electron.MenuItemConstructorOptions
type Role = NonNullable<Template['role']>

const isMac = !!app.dock
const separator: Template = { type: 'separator' }
const roles = (...names: Role[]): Template[] => names.map((role) => ({ role }))

/** The menus that Electron fills by itself. */
export const standardMenus: Partial<Record<Role, Template[]>> = {
  appMenu: [
    ...roles('about'),
    separator,
    ...roles('services'),
    separator,
    ...roles('hide', 'hideOthers', 'unhide'),
    separator,
    ...roles('quit'),
  ],
  fileMenu: roles(isMac ? 'close' : 'quit'),
  editMenu: [...roles('undo', 'redo'), separator, ...roles('cut', 'copy', 'paste', 'delete', 'selectAll')],
  viewMenu: [
    ...roles('reload', 'forceReload', 'toggleDevTools'),
    separator,
    ...roles('resetZoom', 'zoomIn', 'zoomOut'),
    separator,
    ...roles('togglefullscreen'),
  ],
  windowMenu: roles('minimize', 'zoom', isMac ? 'front' : 'close'),
  help: [],
}

const labels: Partial<Record<Role, string>> = {
  appMenu: '{app}',
  fileMenu: 'File',
  editMenu: 'Edit',
  viewMenu: 'View',
  windowMenu: 'Window',
  help: 'Help',
  about: 'About {app}',
  hide: 'Hide {app}',
  hideOthers: 'Hide Others',
  unhide: 'Show All',
  quit: isMac ? 'Quit {app}' : 'Exit',
  close: 'Close Window',
  selectAll: 'Select All',
  forceReload: 'Force Reload',
  toggleDevTools: 'Toggle Developer Tools',
  resetZoom: 'Actual Size',
  zoomIn: 'Zoom In',
  zoomOut: 'Zoom Out',
  togglefullscreen: 'Toggle Full Screen',
  front: 'Bring All to Front',
}

export function roleLabel(role: Role) {
  return (labels[role] ?? role.charAt(0).toUpperCase() + role.slice(1)).replace('{app}', app.getName())
}

/** What choosing the entry does where the app has a say; Chromium does the rest by itself. */
export function runRole(role: Role) {
  if (role === 'quit') app.quit()
  if (role === 'close') windows.focused?.close()
  if (role === 'minimize') windows.focused?.minimize()
  if (role === 'hide') for (const window of windows.all()) window.hide()
  if (role === 'unhide') for (const window of windows.all()) window.show()
  if (role === 'reload' || role === 'forceReload') windows.focused?.contents.reload()
}
