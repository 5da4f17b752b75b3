/*
 * Renders a translated line of credit whose marked words become a link to the connector's security
 * page. A click goes through openExternal, and a failure to open is handed to the caller's
 * onError.
 */
import { ShieldCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { buildSettings } from '#common/build-settings.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { Translated } from '#renderer/data/translated.tsx'
import './connector-credit.css'

type ProviderLinkProps = { children?: ReactNode; onError: (error: unknown) => void }

/** Says who keeps the keys to connected apps. */
export function ConnectorCredit({ onError }: Pick<ProviderLinkProps, 'onError'>) {
  useLocale()
  return (
    <small className="connector-credit">
      <Translated
        text="Secured by <provider>Composio</provider>"
        tags={{ provider: <ProviderLink onError={onError} /> }}
      />
    </small>
  )
}

function ProviderLink({ children, onError }: ProviderLinkProps) {
  const address = buildSettings.connectorSecurityUrl
  return (
    <a
      href={address}
      onClick={(event) => {
        // Keeps the app's own page from navigating away; the href remains so that the link can be
        // focused and its address copied.
        event.preventDefault()
        openExternal(address).catch(onError)
      }}
    >
      <ShieldCheck size={13} aria-hidden />
      {children}
    </a>
  )
}
