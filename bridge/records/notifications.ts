/** What the main window shows, so that nobody is notified of what they are looking at. */
export type NotificationContext = {
  /** The signed-in user's id. */
  owner: string | null
  /** The bot whose conversation is on screen. */
  bot: string | null
}

/** A new bot message to announce. */
export type MessageNotification = {
  owner: string
  /** Bot id, or "ai-insights". */
  bot: string
  /** Message id. */
  id: string
  /** The bot's name. */
  title: string
  body: string
  /** A PNG as a data address. */
  avatar?: string
  color?: string
  theme?: 'light' | 'dark'
}

/** Where a click on a system notification leads. */
export type NotificationTarget = Pick<MessageNotification, 'bot' | 'id'>

/** A notice shown inside the window, because the window is in front. */
export type AppNotice = {
  owner: string
  title: string
  body: string
  /** Absent when the notice is about a meeting. */
  bot?: string
  /** Message id; without a bot, the meeting's id. Empty when there is nothing to open. */
  id: string
}
