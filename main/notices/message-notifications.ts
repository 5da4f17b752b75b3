import type { NotificationContext } from '#bridge/contract.ts'
import { notificationPreview } from '#common/message-text/notification-preview.ts'
import type { Electron, Program } from '../program.ts'
import { showAppNotice } from './app-notice.ts'
import { createMacNotifications } from './mac-notifications.ts'
import { createSystemNotices } from './system-notices.ts'

const mostRemembered = 4_096
const longestAvatar = 360_000
const longestTitle = 100

const text = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/** A bot's picture at the size in which notices show it; undefined when it isn't one. */
function notificationAvatar({ nativeImage }: Pick<Electron, 'nativeImage'>, avatar: unknown) {
  if (typeof avatar !== 'string' || avatar.length > longestAvatar) return undefined
  if (!/^data:image\/png;base64,[A-Za-z0-9+/=]+$/.test(avatar)) return undefined
  try {
    const image = nativeImage.createFromDataURL(avatar)
    return image.isEmpty() ? undefined : image.resize({ width: 128, height: 128 })
  } catch {
    return undefined
  }
}

/**
 * Tells of new messages, each once: inside the window when that is in front, by a notice of the system when it isn't,
 * and not at all when the user is looking at the conversation.
 */
export function registerMessageNotifications(
  program: Program,
  {
    isReading = () => false,
    macNotifications = createMacNotifications(program),
  }: {
    /** Whether another window than the main one shows this message. */
    isReading?: (bot: string, message: string) => boolean
    macNotifications?: ReturnType<typeof createMacNotifications>
  } = {},
) {
  const { showMacMessageNotification, clearMacMessageNotifications } = macNotifications
  const { electron, platform, mainWindow, messages, notificationPreference } = program
  const { notificationsEnabled, setNotificationsEnabled, subscribeNotifications } = notificationPreference
  const notices = createSystemNotices(electron)
  /** Announced, or passed over for good. */
  const seen = new Set<string>()
  let view: NotificationContext = { owner: null, bot: null }

  function removeShown() {
    clearMacMessageNotifications()
    notices.closeAll()
  }

  /** Whether the message is new. */
  function remember(key: string) {
    if (seen.has(key)) return false
    seen.add(key)
    const [oldest] = seen
    if (seen.size > mostRemembered && oldest !== undefined) seen.delete(oldest)
    return true
  }

  messages.answer('notifications-enabled', notificationsEnabled)
  messages.answer('set-notifications-enabled', setNotificationsEnabled)
  messages.answer('message-notification-context', async (context) => {
    const owner = text(context?.owner) ?? null
    if (owner !== view.owner) {
      removeShown()
      seen.clear()
    }
    view = { owner, bot: text(context?.bot) ?? null }
  })
  messages.answer('message-notification', async (message) => {
    const { owner } = view
    if (!owner || message?.owner !== owner) return
    const [bot, id, name, content] = [message.bot, message.id, message.title, message.body].map(text)
    if (!bot || !id || !name || !content || !remember(`${bot}:${id}`) || !notificationsEnabled()) return

    // Not only needless: whoever shares their screen in a meeting would share the answer.
    if (isReading(bot, id)) return

    const title = name.slice(0, longestTitle)
    const body = notificationPreview(content)
    if (mainWindow.isInFront()) {
      if (view.bot !== bot) showAppNotice(program, { owner, title, body, bot, id })
      return
    }

    const open = () => {
      if (view.owner !== owner || !mainWindow.window()) return
      mainWindow.show()
      messages.push('message-notification-open', { bot, id })
    }
    const picture = notificationAvatar(electron, message.avatar)
    const look = { avatar: picture?.toDataURL(), color: text(message.color) }
    const theme = message.theme === 'light' ? 'light' : 'dark'
    if (showMacMessageNotification({ owner, bot, title, body, ...look, theme }, open)) return
    notices.show(
      { title, body, ...(platform !== 'darwin' && picture && { icon: picture }) },
      {
        choose: open,
        failed: (error) => console.warn('[message-notification] Native delivery failed:', error),
      },
    )
  })

  subscribeNotifications((enabled) => {
    if (!enabled) removeShown()
  })
  electron.app.on('will-quit', removeShown)
}
