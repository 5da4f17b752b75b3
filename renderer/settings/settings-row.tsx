import type { ReactNode } from 'react'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import './settings-row.css'

type SettingsRowProps = {
  title: string
  description?: ReactNode
  icon?: ReactNode
  /** Why this setting could not be changed. */
  error?: string
  children?: ReactNode
}

/** One setting: what it is on the left, how to change it on the right. */
export function SettingsRow({ title, description, icon, error, children }: SettingsRowProps) {
  return (
    <div className="settings-row">
      {icon}
      <div className="about">
        <strong>{title}</strong>
        {description && <p>{description}</p>}
        <ErrorLine>{error}</ErrorLine>
      </div>
      {children && <div className="control">{children}</div>}
    </div>
  )
}
