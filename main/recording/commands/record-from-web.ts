import type { Program } from '../../program.ts'
import { t } from '../../texts.ts'
import type { RecordingParts } from '../recording-parts.ts'
import type { Starting } from './start-recording.ts'

/** Does what the web app asked by a link. Resolves to false when that has to wait until somebody signs in. */
export function createRecordFromWeb(
  { electron: { dialog }, mainWindow }: Pick<Program, 'electron' | 'mainWindow'>,
  { state, controller, navigate, update }: RecordingParts,
  { starting, refreshAgenda }: { starting: Starting; refreshAgenda: () => Promise<void> },
) {
  async function tellOfOtherAccount() {
    const box = {
      type: 'info' as const,
      message: t('Sign in to the same Tandelo account'),
      detail: t(
        'The web recording request belongs to a different account. Switch accounts, then choose Bot-free again.',
      ),
      buttons: ['OK'],
    }
    const window = mainWindow.window()
    await (window ? dialog.showMessageBox(window, box) : dialog.showMessageBox(box))
  }

  return async function recordFromWeb(owner: string, eventId?: string) {
    mainWindow.show()
    if (!controller.session) return false
    if (controller.session.owner !== owner) {
      await tellOfOtherAccount()
    } else if (eventId !== undefined) {
      // The web app has just changed how the event is recorded.
      void refreshAgenda()
      navigate({ page: 'meetings' })
    } else if (!controller.isFree || state.preparing) update()
    else await starting.start({ owner })
    return true
  }
}
