import type { ReactNode } from 'react'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import './setup-frame.css'

type SetupWaitProps = {
  waitingFor: string
  spinner: number
  error?: string
  /** Leads out of the error. */
  children?: ReactNode
}

/** The logo keeps its place; below it turns what is waited for, or stands why it failed. */
export function SetupWait({ waitingFor, spinner, error, children }: SetupWaitProps) {
  return (
    <main className="setup-wait">
      <div className="window-drag-strip" />
      <BrandLogo alt="Tandelo" />
      <LoadingSpinner label={waitingFor} size={spinner} />
      {error && (
        <>
          <p role="alert">{error}</p>
          {children}
        </>
      )}
    </main>
  )
}
