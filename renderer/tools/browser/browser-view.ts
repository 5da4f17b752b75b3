import type { DesktopBridge } from '#bridge/contract.ts'
import type { createCloudComputer } from '#renderer/data/cloud-computer.ts'
import { timeLimits, within } from '#renderer/data/time-limits.ts'

/** The view in which the main process shows one bot's browser: small, or over the window. */
export function createBrowserView(
  bot: string,
  bridge: Pick<DesktopBridge, 'setBrowserExpanded' | 'closeBrowser'>,
  { openBrowser }: Pick<ReturnType<typeof createCloudComputer>, 'openBrowser'>,
) {
  /** Of the connection that it shows; empty when there is none. */
  let generation = ''

  async function close() {
    generation = ''
    await bridge.closeBrowser().catch(() => {})
  }

  /** Whatever the main process shows after a failure, nobody could leave it: the view closes. */
  async function setExpanded(...given: Parameters<DesktopBridge['setBrowserExpanded']>) {
    try {
      await within(timeLimits.browser, bridge.setBrowserExpanded(...given))
    } catch (failure) {
      await close()
      throw failure
    }
  }

  return {
    generation: () => generation,
    /** Connects it, to be watched; `start` also starts a browser that doesn't run. */
    async attach(isWanted: () => boolean, { start = false } = {}) {
      const attached = await openBrowser(bot, isWanted, true, false, start)
      if (attached !== undefined) generation = attached
    },
    expand: (isInteractive: boolean, hasHandoff: boolean) => setExpanded(true, isInteractive, hasHandoff),
    shrink: () => setExpanded(false),
    close,
    /** The main process has lost it. */
    forget() {
      generation = ''
    },
  }
}
