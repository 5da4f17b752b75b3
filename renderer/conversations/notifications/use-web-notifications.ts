import { useEffect, useRef } from 'react'
import { toast } from 'sonner'
import type { Bot } from '#common/records/bot.ts'
import { app } from '#renderer/app/app.ts'
import { account } from '#renderer/data/account.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { setActiveWebNotifications } from '#renderer/data/web-notifications.ts'
import { createNoticeSound } from './notice-sound.ts'
import { isMainViewWatched, isPageInFront } from './page-attention.ts'
import { showNotice } from './show-notice.tsx'
import { createWebNotifications, type WebNotifications } from './web-notifications.ts'

/**
 * Tells the user of the web app about new messages and meeting notes. `bot` is the one whose conversation is on
 * screen. On the desktop the main process does this.
 */
export function useWebNotifications(
  owner: string | null | undefined,
  bot: string | null | undefined,
  unreadMessages: boolean,
  bots: readonly Bot[],
) {
  const current = useRef<WebNotifications | null>(null)

  useEffect(() => {
    if (desktop || !owner) return
    const notifications = createWebNotifications({
      owner,
      read: account().api,
      sound: createNoticeSound(),
      show(notice, appearance) {
        const kind = notice.kind === 'message' ? 'bot' : 'meeting'
        showNotice(notice, appearance, () => app().openReference({ kind, id: notice.target }))
      },
      hide: toast.dismiss,
      attention: { isPageInFront, isMainViewWatched },
    })
    current.current = notifications
    setActiveWebNotifications(notifications)
    return () => {
      notifications.close()
      current.current = null
      setActiveWebNotifications(null)
    }
  }, [owner])

  // A new owner has notifications of their own, which know nothing yet.
  // biome-ignore-start lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => current.current?.setBots(bots), [owner, bots])
  useEffect(() => current.current?.setUnreadMessages(unreadMessages), [owner, unreadMessages])
  useEffect(() => current.current?.setBot(bot ?? null), [owner, bot])
  // biome-ignore-end lint/correctness/useExhaustiveDependencies: as above
}
