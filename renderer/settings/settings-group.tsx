import type { ReactNode } from 'react'
import './settings-group.css'

/** Settings that belong together. On a phone they share a box. */
export function SettingsGroup({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className="settings-group">
      {title && <h3 className="group-heading">{title}</h3>}
      <div className="rows">{children}</div>
    </section>
  )
}
