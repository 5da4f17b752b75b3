import type { AppNotice } from '#bridge/contract.ts'
import type { Program } from '../program.ts'

/** Shows the notice inside the main window; false when that isn't in front, and nobody would see it. */
export function showAppNotice(
  { mainWindow, messages }: Pick<Program, 'mainWindow' | 'messages'>,
  notice: AppNotice,
) {
  if (!mainWindow.isInFront()) return false
  messages.push('app-notification', notice)
  return true
}
