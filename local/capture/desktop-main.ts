/** The desktop app's main process with pretended equipment: `node local/desktop/main.ts --main=` and this file. */
import * as electron from 'electron'
import { buildSettings } from '#common/build-settings.ts'
import { launchApp } from '#main/launch-app.ts'
import { pretendEquipment } from './pretended-equipment.ts'

const { env, platform } = process
launchApp(electron, {
  env,
  platform,
  settings: buildSettings,
  createEquipment: () => pretendEquipment(platform),
})
