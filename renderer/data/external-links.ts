import type { DesktopBridge } from '#bridge/contract.ts'
import { desktop } from './desktop.ts'
import { t } from './texts.ts'

export function createExternalLinks(desktop: Partial<DesktopBridge> | undefined) {
  /** Blank tabs that wait for their address, opened while a click still allowed it. */
  const reservedTabs = new Map<string, Window>()

  function reserveTab(address: string, tab: Window) {
    reservedTabs.set(address, tab)
  }

  /** Opens an address outside the app: in the system's browser, or in a tab of its own. */
  async function openExternal(address: string) {
    const reserved = reservedTabs.get(address)
    reservedTabs.delete(address)
    if (desktop) {
      await desktop.openExternal?.(address)
      return
    }
    const target = supportedAddress(address)
    if (!target) {
      reserved?.close()
      throw new Error(t('Unsupported URL'))
    }
    if (reserved && !reserved.closed) reserved.location.replace(target)
    else window.open(target, '_blank', 'noopener,noreferrer')
  }

  return { openExternal, reserveTab }
}

/** Addresses come from messages and invitations, and one like "javascript:…" would run with the user's session. */
export function supportedAddress(address: string) {
  const target = URL.parse(address, window.location.href)
  return target && ['http:', 'https:', 'mailto:'].includes(target.protocol) ? target.href : undefined
}

/** Where an installer lies, as the service tells it. It will be run, so nobody may have changed it on its way here. */
export function installerAddress(address: unknown) {
  const target = typeof address === 'string' ? URL.parse(address) : null
  const isHere = target?.protocol === 'http:' && target.hostname === '127.0.0.1'
  return target?.protocol === 'https:' || isHere ? target.href : undefined
}

export const { openExternal, reserveTab } = createExternalLinks(desktop)
