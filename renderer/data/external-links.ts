import { createStore } from 'zustand/vanilla'
import type { DesktopBridge } from '#bridge/contract.ts'
import { desktop } from './desktop.ts'
import { t } from './texts.ts'

export function createExternalLinks(desktop: Partial<DesktopBridge> | undefined) {
  /** Blank tabs that wait for their address, opened while a click still allowed it. Null where the browser refused. */
  const reservedTabs = new Map<string, Window | null>()
  /** The page that the browser kept from opening last: only a link that the user presses leads there. */
  const blockedPage = createStore(() => ({ address: '' }))

  function reserveTab(address: string, tab: Window | null) {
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
    if (reserved === undefined) {
      window.open(target, '_blank', 'noopener,noreferrer')
      return
    }
    const tab = reserved && !reserved.closed ? reserved : openBlankTab()
    if (tab) tab.location.replace(target)
    else blockedPage.setState({ address: target })
  }

  return { openExternal, reserveTab, blockedPage }
}

/** A tab for a page that isn't known yet. Null when the browser refuses, as it may do outside a click. */
export function openBlankTab() {
  const tab = window.open('', '_blank')
  if (tab) {
    tab.opener = null
    tab.document.title = t('Connecting to Tandelo')
  }
  return tab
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

export const { openExternal, reserveTab, blockedPage } = createExternalLinks(desktop)
