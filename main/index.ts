/*
 * Starts the app with the real Electron, process environment, platform, build settings and
 * recording equipment.
 */
import * as electron from 'electron'
import updaters from 'electron-updater'
import { buildSettings } from '#common/build-settings.ts'
import { launchApp } from './launch-app.ts'
import { createEquipment } from './recording/equipment/create-equipment.ts'

launchApp(electron, {
  env: process.env,
  platform: process.platform,
  settings: buildSettings,
  createEquipment,
  // electron-updater creates its updater when autoUpdater is first read, hence the function.
  createUpdateService: () => updaters.autoUpdater,
})
