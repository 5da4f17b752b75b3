import { LoaderCircle } from 'lucide-react'
import { t, useLocale } from '#renderer/data/texts.ts'

/** Says that something is on its way, to eyes and to screen readers. */
export function LoadingSpinner({ label, size = 16 }: { label?: string; size?: number }) {
  useLocale()
  return (
    <span className="loading-spinner" role="status" aria-label={label ?? t('Loading')}>
      <LoaderCircle size={size} aria-hidden />
    </span>
  )
}
