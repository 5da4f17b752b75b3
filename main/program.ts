import type { DesktopChannels } from '#bridge/contract.ts'
import type { Addresses } from './addresses.ts'
import type { MainWindow } from './main-window.ts'
import type { NotificationPreference } from './notices/notification-preference.ts'
import type { OutsideLinks } from './outside-links.ts'
import type { RecordingEquipment } from './recording/equipment/recording-equipment.ts'
import type { UpdateService } from './updates/updater.ts'
import type { WindowMessages } from './window-messages.ts'

export type Electron = typeof import('electron')

/** What every service of the main process works with. */
export type Program = {
  electron: Electron
  platform: NodeJS.Platform
  addresses: Addresses
  /** The path of a file that comes with the program, such as "assets/icon.png". */
  file: (path: string) => string
  mainWindow: MainWindow
  /** What passes between the main process and the main window's page. */
  messages: WindowMessages<DesktopChannels>
  outsideLinks: OutsideLinks
  equipment: RecordingEquipment
  /** Whether the user wants to be notified, of messages and meetings alike. */
  notificationPreference: NotificationPreference
  /** Missing in builds that can't update themselves. */
  updateService?: UpdateService
  /** It is known who is signed in: what waited for that can go on. */
  onSession: () => void
}
