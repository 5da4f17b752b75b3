import { app, BrowserWindow, ipcMain, Menu, MenuItem, shell } from 'electron'
import { buildSettings } from '#common/build-settings.ts'
import { launchApp } from './launch-app.ts'

launchApp(
  { app, BrowserWindow, ipcMain, Menu, MenuItem, shell },
  { env: process.env, platform: process.platform, settings: buildSettings },
)
