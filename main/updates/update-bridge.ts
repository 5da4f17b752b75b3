import type { UpdateSnapshot } from '#bridge/contract.ts'
import type { Program } from '../program.ts'
import { t } from '../texts.ts'
import type { Updater } from './updater.ts'

/** Answers what the main window's page asks about updates. Returns what it is told after each change. */
export function serveUpdates(
  { electron: { app }, messages }: Pick<Program, 'electron' | 'messages'>,
  updater: Updater,
  /** Something is being recorded, or a recording is being prepared. */
  isRecording: () => boolean,
) {
  const snapshot = (): UpdateSnapshot => ({
    ...updater.state(),
    version: app.getVersion(),
    recording: isRecording(),
  })

  messages.answer('settings-update-state', snapshot)
  messages.answer('settings-update-automatic', async (automatic) => {
    if (typeof automatic !== 'boolean') throw new Error('Invalid update preference')
    await updater.setAutomatic(automatic)
    return snapshot()
  })
  messages.answer('settings-update-check', async () => {
    if (!updater.state().ready) await updater.check()
    else if (isRecording()) throw new Error(t('Finish recording before updating.'))
    else updater.install()
    return snapshot()
  })

  return snapshot
}
