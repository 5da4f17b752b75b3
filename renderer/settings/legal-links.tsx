/*
 * Renders the links to the privacy policy and the terms, which open outside the current page.
 */
import { ArrowUpRight } from 'lucide-react'
import { buildSettings } from '#common/build-settings.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t } from '#renderer/data/texts.ts'

type LegalLinksProps = { isDesktop: boolean; onError: (error: unknown) => void }

/** The web app has these pages beside it; the desktop app opens them in the system's browser. */
export function LegalLinks({ isDesktop, onError }: LegalLinksProps) {
  // The paths below begin with a slash, so this must not end in one; `location.origin` never does.
  const origin = isDesktop ? buildSettings.webAppUrl : location.origin
  const links = [
    { label: t('Privacy Policy'), href: `${origin}/privacy` },
    { label: t('Terms of Service'), href: `${origin}/terms` },
  ]
  return links.map(({ label, href }) => (
    <a
      key={href}
      className="legal-link"
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={(event) => {
        // In the browser the link's own `href` and `target` do the work. On the desktop that is
        // stopped and `openExternal` takes over, with its failure handed to `onError`.
        if (!isDesktop) return
        event.preventDefault()
        openExternal(href).catch(onError)
      }}
    >
      {label}
      <ArrowUpRight aria-hidden />
    </a>
  ))
}
