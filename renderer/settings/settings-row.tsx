import type { ReactNode } from 'react'
import './settings-row.css'

type SettingsRowProps = {
  title: string
  /** Why this setting could not be changed. */
  error?: string
  children: ReactNode
}

/** One setting: what it is on the left, how to change it on the right. */
export function SettingsRow({ title, error, children }: SettingsRowProps) {
  return (
    <div className="settings-row">
      <div className="about">
        <strong>{title}</strong>
        {error && (
          <p role="alert" className="error-line">
            {error}
          </p>
        )}
      </div>
      <div className="control">{children}</div>
    </div>
  )
}
