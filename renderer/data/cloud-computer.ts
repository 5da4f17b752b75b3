import type { DesktopBridge } from '#bridge/contract.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from './account.ts'
import type { Api } from './create-api.ts'
import { desktop } from './desktop.ts'
import { openExternal } from './external-links.ts'

type ComputerViewer = {
  url: string
  /** Names this connection; later answers about the computer's status carry it too. */
  generation: number
}

type Options = {
  api: () => Api
  desktop: Partial<DesktopBridge> | undefined
  openExternal: typeof openExternal
}

export function createCloudComputer({ api, desktop, openExternal }: Options) {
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
    )
    if (!isActive()) return undefined
    if (desktop) await desktop.openBrowser?.(viewer.url)
    else await openExternal(viewer.url)
    return viewer.generation
  }

  async function closeBrowser(bot?: string) {
    const request = api()
    await desktop?.closeBrowser?.()
    await request(`/computer/disconnect${bot ? `?bot_id=${encodeURIComponent(bot)}` : ''}`, 'POST')
  }

  return { openBrowser, closeBrowser }
}

export const { openBrowser, closeBrowser } = createCloudComputer({
  api: () => account().api,
  desktop,
  openExternal,
})
