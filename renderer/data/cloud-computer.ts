import type { DesktopBridge } from '#bridge/contract.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from './account.ts'
import { type BrowserControl, browserControl } from './browser-control.ts'
import type { Api } from './create-api.ts'
import { desktop } from './desktop.ts'
import { openExternal } from './external-links.ts'
import { timeLimits } from './time-limits.ts'

export type ComputerStatus = {
  /** "ready" when it runs and can be viewed. */
  status: string
  expires_at?: string
  /** Names the connection that is in force; only ever compared. */
  generation: string
  /** Sign-ins that the user's other browsers share with it. */
  login_sync?: { conflicts?: boolean | number; unavailable?: boolean | number } | null
}

export type ComputerViewer = { url: string; generation: string }

type Options = {
  api: () => Api
  control: () => Pick<BrowserControl, 'releaseAnywhere' | 'releaseAll'>
  desktop: Partial<DesktopBridge> | undefined
  openExternal: typeof openExternal
}

export function createCloudComputer({ api, control, desktop, openExternal }: Options) {
  const leavings = new Set<() => void>()

  /**
   * Shows a bot's cloud computer, in the window on the desktop and else in a tab. Returns the viewer's generation,
   * or nothing when `isActive` says that the screen that asked has moved on.
   */
  async function openBrowser(
    bot: string,
    isActive = () => true,
    observe = false,
    activate = false,
    connect = false,
  ) {
    const viewer = await api()<ComputerViewer>(
      connect
        ? `${requestPath('bots', bot, 'computer', 'connect')}?observe=true&viewer=url`
        : `/computer/viewer?bot_id=${encodeURIComponent(bot)}&observe=${observe}&activate=${activate}`,
      'POST',
      undefined,
      { timeoutMs: timeLimits.browserStart },
    )
    if (!isActive()) return undefined
    if (desktop) await desktop.openBrowser?.(viewer.url)
    else await openExternal(viewer.url)
    return viewer.generation
  }

  /** Something else wants the window: the browser that covers it gives way, and its user's control ends. */
  function dismissBrowser() {
    for (const leave of leavings) leave()
  }

  function onBrowserDismissed(leave: () => void) {
    leavings.add(leave)
    return () => void leavings.delete(leave)
  }

  async function closeBrowser(bot?: string) {
    const { releaseAnywhere, releaseAll } = control()
    dismissBrowser()
    await desktop?.closeBrowser?.()
    await (bot ? releaseAnywhere(bot) : releaseAll())
  }

  return { openBrowser, closeBrowser, dismissBrowser, onBrowserDismissed }
}

export const { openBrowser, closeBrowser, dismissBrowser, onBrowserDismissed } = createCloudComputer({
  api: () => account().api,
  control: browserControl,
  desktop,
  openExternal,
})
