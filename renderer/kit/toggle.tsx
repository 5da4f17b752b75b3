import type { ReactNode } from 'react'
import './toggle.css'

type ToggleProps = {
  label: string
  /** A tooltip that tells more than the label. */
  title?: string
  /** The id of what tells more than the label. */
  describedBy?: string
  checked: boolean
  disabled?: boolean
  /** The change is being saved. */
  pending?: boolean
  onChange: (checked: boolean) => void
  /** A sign that rides on the knob. */
  children?: ReactNode
}

/** An on/off switch. It shows what it is given and keeps nothing itself. */
export function Toggle({
  label,
  title,
  describedBy,
  checked,
  disabled = false,
  pending = false,
  onChange,
  children,
}: ToggleProps) {
  return (
    <button
      type="button"
      className="toggle"
      role="switch"
      aria-label={label}
      title={title}
      aria-describedby={describedBy}
      aria-checked={checked}
      aria-busy={pending && !disabled}
      disabled={disabled || pending}
      onClick={() => onChange(!checked)}
    >
      {children}
    </button>
  )
}
