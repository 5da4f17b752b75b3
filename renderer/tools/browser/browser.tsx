import { desktop } from '#renderer/data/desktop.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { type BrowserProps, DesktopBrowser } from './desktop-browser.tsx'
import { WebBrowser } from './web-browser.tsx'

/** A bot's cloud browser among its details: to be watched, and taken over. Mounted afresh for each bot. */
export function Browser(props: BrowserProps) {
  useLocale()
  return desktop ? <DesktopBrowser {...props} bridge={desktop} /> : <WebBrowser {...props} />
}
