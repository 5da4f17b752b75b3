import { Component, type ReactNode } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import './error-boundary.css'

type State = { hasFailed: boolean }

/** Says so where a part of the page can't be drawn, and draws it anew when asked. React logs the error. */
export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { hasFailed: false }

  static getDerivedStateFromError(): State {
    return { hasFailed: true }
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return <FailedPart onRetry={() => this.setState({ hasFailed: false })} />
  }
}

export function FailedPart({ onRetry }: { onRetry: () => void }) {
  useLocale()
  return (
    <div className="failed-part" role="alert">
      <p>{t('Something went wrong. Please try again.')}</p>
      <button type="button" className="button small" onClick={onRetry}>
        {t('Try again')}
      </button>
    </div>
  )
}
