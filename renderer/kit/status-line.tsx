import { Check, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from './icon-button.tsx'
import './status-line.css'

type StatusLineProps = {
  tone?: 'success' | 'warning' | 'danger'
  /** What can be done about it. */
  action?: string
  onAction?: () => void
  /** Names the button where its words alone don't tell enough. */
  actionLabel?: string
  /** The other try is under way. */
  isRetrying?: boolean
  /** Names the button that takes the line away; without a name there is none. */
  dismissLabel?: string
  onDismiss?: () => void
  className?: string
  children: ReactNode
}

/** One line about how something is doing. */
export function StatusLine({
  tone,
  action,
  onAction,
  actionLabel,
  isRetrying = false,
  dismissLabel,
  onDismiss,
  className = '',
  children,
}: StatusLineProps) {
  return (
    <div className={['status-line', tone, className].filter(Boolean).join(' ')}>
      {tone === 'success' && <Check aria-hidden />}
      <p role={tone === 'danger' ? 'alert' : 'status'}>{children}</p>
      {action && (
        <button
          type="button"
          className="button link"
          aria-label={isRetrying ? undefined : actionLabel}
          disabled={isRetrying}
          onClick={onAction}
        >
          {isRetrying ? t('Retrying…') : action}
        </button>
      )}
      {dismissLabel && (
        <IconButton className="small" title={dismissLabel} onClick={onDismiss}>
          <X aria-hidden />
        </IconButton>
      )}
    </div>
  )
}
