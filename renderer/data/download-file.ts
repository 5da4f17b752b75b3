import type { DesktopBridge } from '#bridge/contract.ts'
import { desktop } from './desktop.ts'
import { t } from './texts.ts'

export function createDownload(desktop: Partial<DesktopBridge> | undefined) {
  /**
   * Saves what is at an address: where the user says in the desktop app (null when they cancel), else as the browser
   * does.
   */
  return async function downloadFile(address: string, name: string) {
    const { protocol, origin, href } = new URL(address)
    // `location.origin` of a page that was opened as a file differs from that of its own blobs.
    const isLocal = protocol === 'blob:' && origin === globalThis.origin
    if (!isLocal && desktop?.downloadFile) return desktop.downloadFile(address, name)
    if (!isLocal && protocol !== 'https:' && protocol !== 'http:') {
      throw new Error(t('Invalid download URL.'))
    }
    const link = document.createElement('a')
    link.href = href
    link.download = name
    link.rel = 'noopener noreferrer'
    if (!isLocal) link.target = '_blank'
    document.body.append(link)
    link.click()
    link.remove()
  }
}

export const downloadFile = createDownload(desktop)
