import * as electron from 'electron'
import updaters from 'electron-updater'
import { buildSettings } from '#common/build-settings.ts'
import { launchApp } from './launch-app.ts'

launchApp(electron, {
  env: process.env,
  platform: process.platform,
  settings: buildSettings,
  createUpdateService: () => updaters.autoUpdater,
})
