import type { WebContents } from 'electron'

/**
 * Whether a page may be replaced by the one at `address` and keep its bridge. On the web that is anything of
 * its own origin; all files share one origin, so there it is only the page's own file.
 */
export function belongsToPage(pageUrl: string, address: string) {
  const page = new URL(pageUrl)
  const target = URL.parse(address)
  if (!target || target.protocol !== page.protocol || target.host !== page.host) return false
  return /^https?:$/.test(page.protocol) || target.pathname === page.pathname
}

/** Keeps a window on its own page; links that lead elsewhere are followed outside. */
export function guardNavigation(
  contents: Pick<WebContents, 'on' | 'setWindowOpenHandler'>,
  { pageUrl, follow }: { pageUrl: string; follow: (address: string) => void },
) {
  const stay = (event: { url: string; isMainFrame: boolean; preventDefault: () => void }) => {
    if (!event.isMainFrame || belongsToPage(pageUrl, event.url)) return
    event.preventDefault()
    follow(event.url)
  }
  contents.on('will-navigate', stay)
  contents.on('will-redirect', stay)
  contents.setWindowOpenHandler(({ url }) => {
    follow(url)
    return { action: 'deny' }
  })
}
