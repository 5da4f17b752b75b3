import type { Notification, NotificationConstructorOptions } from 'electron'
import type { Electron } from '../program.ts'

/** More than any system lists. */
const mostKept = 100

/** The notices of one kind that the system shows for the app. */
export function createSystemNotices({ Notification }: Pick<Electron, 'Notification'>) {
  /** Kept until they go: a notice that nobody holds any more loses its clicks. */
  const shown = new Set<Notification>()

  return {
    /** `choose` runs when the user clicks the notice or its first button. */
    show(
      options: NotificationConstructorOptions,
      { choose, failed }: { choose: () => void; failed?: (error: string) => void },
    ) {
      if (!Notification.isSupported()) return
      const notice = new Notification(options)
      const forget = () => shown.delete(notice)
      const follow = () => {
        forget()
        choose()
      }
      notice.on('click', follow)
      notice.on('action', ({ actionIndex }) => {
        if (actionIndex === 0) follow()
      })
      // Windows only moves it into its list of notices, where it can still be clicked.
      notice.on('close', ({ reason }) => reason === 'timedOut' || forget())
      notice.on('failed', (_event, error) => {
        forget()
        failed?.(error)
      })
      shown.add(notice)
      const [oldest] = shown
      if (oldest && shown.size > mostKept) shown.delete(oldest)
      notice.show()
    },
    closeAll() {
      const notices = [...shown]
      shown.clear()
      for (const notice of notices) notice.close()
    },
  }
}
