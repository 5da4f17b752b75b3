import { t, useLocale } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import './gates.css'

export function LoadingScreen() {
  useLocale()
  return (
    <main className="gate loading">
      <LoadingSpinner label={t('Loading workspace')} size={22} />
    </main>
  )
}
