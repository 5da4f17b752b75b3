import type { DesktopBridge } from '#bridge/contract.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from './account.ts'
import type { Api } from './create-api.ts'
import { desktop } from './desktop.ts'
import { openBlankTab, reserveTab } from './external-links.ts'
import { timeLimits } from './time-limits.ts'

type ConnectionContext = {
  /** The conversation that asked. */
  bot_id?: string
  /** The bot's run that asked. */
  run_id?: string
  /** Where the desktop app leads back to. */
  destination?: 'meetings'
}

export type ConnectResult = {
  /** Nothing is left to authorize. */
  connected?: boolean
  /** The page on which the user authorizes the app; pass it to `openExternal`. */
  url?: string
  connection_id?: string
}

type Options = {
  api: () => Api
  desktop: Partial<DesktopBridge> | undefined
  reserveTab: typeof reserveTab
}

export function createConnections({ api, desktop, reserveTab }: Options) {
  /** Asks the service to connect an app. Call it within the user's click, which alone may open a tab. */
  async function connectApp(slug: string, { destination, ...context }: ConnectionContext = {}) {
    const request = api()
    const tab = desktop ? undefined : openBlankTab()
    try {
      const callback_url = await desktop?.connectorReturn?.(slug, context.bot_id, destination)
      const path = requestPath('plugins', slug, 'connect')
      const limit = { timeoutMs: timeLimits.read }
      const result = await request<ConnectResult>(path, 'POST', { ...context, callback_url }, limit)
      if (result.connected || !result.url) tab?.close()
      else if (tab !== undefined) reserveTab(result.url, tab)
      return result
    } catch (error) {
      tab?.close()
      throw error
    }
  }

  /** Connects a calendar whose events are recorded as meetings. */
  function connectMeetingCalendar(slug: string, context?: ConnectionContext) {
    const isCalendar = ['googlecalendar', 'microsoft-outlook-calendar'].includes(slug)
    return connectApp(isCalendar ? `${slug}-meetings` : slug, context)
  }

  return { connectApp, connectMeetingCalendar }
}

export const { connectApp, connectMeetingCalendar } = createConnections({
  api: () => account().api,
  desktop,
  reserveTab,
})
