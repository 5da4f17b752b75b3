/**
 * Stands in for the `electron` module where its program can't be had. A member that the main process needs
 * gets a file of its own and a line here.
 */
import { app } from './app.ts'
import { BrowserWindow } from './browser-window.ts'
import { dialog } from './dialog.ts'
import { ipcMain } from './ipc-main.ts'
import { Menu, MenuItem } from './menu.ts'
import { nativeImage } from './native-image.ts'
import { Notification } from './notification.ts'
import { session } from './session.ts'
import { shell } from './shell.ts'
import type { MembersOf } from './stand-in.ts'
import { desktopCapturer, screen, systemPreferences } from './system.ts'
import { Tray } from './tray.ts'
import { autoUpdater, net } from './updates.ts'
import { WebContentsView } from './web-contents-view.ts'

export {
  app,
  autoUpdater,
  BrowserWindow,
  desktopCapturer,
  dialog,
  ipcMain,
  Menu,
  MenuItem,
  Notification,
  nativeImage,
  net,
  screen,
  session,
  shell,
  systemPreferences,
  Tray,
  WebContentsView,
}

export default {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  MenuItem,
  Notification,
  nativeImage,
  shell,
  Tray,
} satisfies { [Name in keyof typeof Electron]?: MembersOf<(typeof Electron)[Name]> }
