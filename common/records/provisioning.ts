/** How far the service is with a new user's workspace. */
export type Provisioning = {
  /** "ready", "failed", or something else while it is being set up. */
  status: string
  /** Why it failed. */
  error?: string | null
  /** The bot to begin with. */
  bot_id?: string | null
}
