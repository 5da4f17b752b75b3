import { Plug } from 'lucide-react'
import { app } from '#renderer/app/app.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ConnectorCredit } from '#renderer/kit/connector-credit.tsx'
import '#renderer/kit/no-content.css'

/** Where the apps that bots may use will stand. */
export function AppsPlace() {
  useLocale()
  const mobile = usePhoneLayout()
  return (
    <>
      <h2>{t('Apps')}</h2>
      {!mobile && <ConnectorCredit onError={app().fail} />}
      <section className="no-content empty-place">
        <Plug aria-hidden />
        <h3>{t('Connect apps')}</h3>
        <p>{t('You’re in control of your apps')}</p>
      </section>
    </>
  )
}
