import './toggle.css'

type ToggleProps = {
  label: string
  checked: boolean
  disabled?: boolean
  /** The change is being saved. */
  pending?: boolean
  onChange: (checked: boolean) => void
}

/** An on/off switch. It shows what it is given and keeps nothing itself. */
export function Toggle({ label, checked, disabled = false, pending = false, onChange }: ToggleProps) {
  return (
    <button
      type="button"
      className="toggle"
      role="switch"
      aria-label={label}
      aria-checked={checked}
      aria-busy={pending && !disabled}
      disabled={disabled || pending}
      onClick={() => onChange(!checked)}
    />
  )
}
