import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from './loading-spinner.tsx'
import './no-content.css'

type NoContentProps = {
  /** What is on its way. */
  waitingFor?: string
  icon?: LucideIcon
  title?: string
  /** What went wrong; the user can try again. */
  error?: string
  onRetry?: () => void
  /** A line that tells more, and what can be done. */
  children?: ReactNode
}

/** In place of content: a wait, nothing yet, nothing found, a failure. */
export function NoContent({ waitingFor, icon: Icon, title, error, onRetry, children }: NoContentProps) {
  return (
    <div className="no-content">
      {waitingFor && <LoadingSpinner label={waitingFor} size={20} />}
      {Icon && <Icon aria-hidden />}
      {title && <h3>{title}</h3>}
      {error && (
        <>
          <p role="alert">{error}</p>
          <button type="button" className="button" onClick={onRetry}>
            {t('Try again')}
          </button>
        </>
      )}
      {children}
    </div>
  )
}
