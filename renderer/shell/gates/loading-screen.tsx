import { t, useLocale } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { SetupWait } from '#renderer/settings/onboarding/setup-wait.tsx'
import './gates.css'

/** With the logo where signing in has left it, until it is known what comes next. */
export function LoadingScreen({ keepsLogo = false }: { keepsLogo?: boolean }) {
  useLocale()
  if (keepsLogo) return <SetupWait waitingFor={t('Loading workspace')} spinner={22} />
  return (
    <main className="gate loading">
      <LoadingSpinner label={t('Loading workspace')} size={22} />
    </main>
  )
}
