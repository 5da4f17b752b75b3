import { Plug } from 'lucide-react'
import { useState } from 'react'
import { buildSettings } from '#common/build-settings.ts'
import './connector-logo.css'

type ConnectorApp = { slug?: string; toolkit?: string; logo?: string; meta?: { logo?: string } }

const googleServices = new Set([
  'gmail',
  'googlecalendar',
  'googledrive',
  'googledocs',
  'googlesheets',
  'googleslides',
])

function googleConnectorLogo(slug = '') {
  return googleServices.has(slug) ? `${buildSettings.connectorLogoUrl}/api/${slug}` : undefined
}

/** The address of an app's picture, if there is one. */
function connectorLogo({ slug, toolkit, logo, meta }: ConnectorApp) {
  return googleConnectorLogo(slug || toolkit) || logo || meta?.logo || undefined
}

/** An app's picture beside its name, or a plug. */
export function ConnectorLogo({ app, size = 24 }: { app: ConnectorApp; size?: number }) {
  const [failed, setFailed] = useState<string>()
  const address = connectorLogo(app)
  return (
    <span className="connector-logo" aria-hidden>
      {address && address !== failed ? (
        <img
          src={address}
          alt=""
          width={size}
          height={size}
          draggable={false}
          // The catalogue is long, and most of its pictures are never looked at.
          loading="lazy"
          onError={() => setFailed(address)}
        />
      ) : (
        <Plug size={size * 0.75} />
      )}
    </span>
  )
}
