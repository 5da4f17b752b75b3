import { t, useLocale } from '#renderer/data/texts.ts'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import './gates.css'

/** The account is being deleted; nothing is left to do but to wait or to leave. */
export function DeletionScreen({ onSignOut }: { onSignOut: () => void }) {
  useLocale()
  return (
    <main className="gate">
      <BrandLogo />
      <h1>{t('Deleting…')}</h1>
      <p>{t('Your account is paused. Deletion will finish automatically. You can close this window.')}</p>
      <button type="button" className="button" onClick={onSignOut}>
        {t('Sign out')}
      </button>
    </main>
  )
}
