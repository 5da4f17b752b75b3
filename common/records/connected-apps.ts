/** One outside app that bots may work with. */
export type Plugin = {
  slug: string
  name: string
  description: string
  meta?: { description?: string; logo?: string }
  logo?: string
  is_connected: boolean
  /** Works without an account. */
  is_no_auth: boolean
  skills?: string[]
  /** "skill" when bots use the app through skills instead of tools. */
  execution_mode?: string
  supports_multiple_accounts?: boolean
}

/** One answer of the catalogue: groups on its first page, else a list that may go on. */
export type PluginCatalogPage = {
  groups?: { name: string; total: number; items: Plugin[] }[]
  items?: Plugin[]
  next_cursor?: string | null
  connected_count?: number
  connected_preview?: Plugin[]
}

/** Something that bots can do with an app. */
export type PluginTool = { name: string; label?: string; description: string }

/** An account of the user's at an outside app. Its id is also that of the connection that led to it. */
export type ConnectedAccount = {
  id: string
  /** "ACTIVE" when usable. */
  status: string
  service_slug?: string
  toolkit?: { slug: string }
  user_info?: { email?: string; name?: string } | null
}

/** What one kind of change in a connected account notifies: a new mail, a changed event. */
export type TriggerRoute = {
  service: string
  connected_account_id: string
  enabled: boolean
  recipients: { bot_id: string }[]
  /** "active" when it works. */
  status: string
  error?: string | null
  removing_account?: boolean
  /** The bot through which it can be switched off when no recipient is left. */
  cleanup_bot_id?: string | null
}
