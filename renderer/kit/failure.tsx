import type { ReactNode } from 'react'
import './failure.css'

type FailureProps = {
  /** Offers another try. */
  retry?: string
  onRetry?: () => void
  /** Not now. */
  disabled?: boolean
  className?: string
  children: ReactNode
}

/** What went wrong, right beside what it concerns. */
export function Failure({ retry, onRetry, disabled, className = '', children }: FailureProps) {
  return (
    <p className={`failure ${className}`} role="alert">
      {children}
      {retry && (
        <button type="button" className="button link" disabled={disabled} onClick={onRetry}>
          {retry}
        </button>
      )}
    </p>
  )
}
