import { Component, type ReactNode } from 'react'
import { startAfresh } from '#renderer/data/start-afresh.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import './error-boundary.css'

type State = { hasFailed: boolean }

type Props = {
  children: ReactNode
  /** Stands beside another try where the part would have had a way out of its own. */
  wayOut?: ReactNode
}

/** In milliseconds: what fails again so soon after another try would fail each time. */
const soon = 10_000

/**
 * Says so where a part of the page can't be drawn, and draws it anew when asked; if that fails as well, the whole page
 * starts afresh. React logs the error.
 */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { hasFailed: false }
  private triedAt = Number.NEGATIVE_INFINITY

  static getDerivedStateFromError(): State {
    return { hasFailed: true }
  }

  override componentDidCatch() {
    if (performance.now() - this.triedAt < soon) void startAfresh()
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return <FailedPart onRetry={this.retry} wayOut={this.props.wayOut} />
  }

  private retry = () => {
    this.triedAt = performance.now()
    this.setState({ hasFailed: false })
  }
}

export function FailedPart({ onRetry, wayOut }: { onRetry: () => void; wayOut?: ReactNode }) {
  useLocale()
  return (
    <div className="failed-part" role="alert">
      <p>{t('Something went wrong. Please try again.')}</p>
      <div>
        {wayOut}
        <button type="button" className="button small" onClick={onRetry}>
          {t('Try again')}
        </button>
      </div>
    </div>
  )
}
