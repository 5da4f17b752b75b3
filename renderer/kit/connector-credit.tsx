import { ShieldCheck } from 'lucide-react'
import { buildSettings } from '#common/build-settings.ts'
import { openExternal } from '#renderer/data/external-links.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import './connector-credit.css'

/** Says who keeps the keys to connected apps. */
export function ConnectorCredit({ onError }: { onError: (error: unknown) => void }) {
  useLocale()
  const address = buildSettings.connectorSecurityUrl
  return (
    <small className="connector-credit">
      {t('Secured by')}{' '}
      <a
        href={address}
        onClick={(event) => {
          event.preventDefault()
          openExternal(address).catch(onError)
        }}
      >
        <ShieldCheck size={13} aria-hidden />
        {t('Composio')}
      </a>
    </small>
  )
}
