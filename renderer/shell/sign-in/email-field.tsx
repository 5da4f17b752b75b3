/*
 * Draws a labelled e-mail input whose value belongs to the parent: each edit goes out as plain
 * text through onChange and comes back as value.
 */
import type { Ref } from 'react'
import { t } from '#renderer/data/texts.ts'

type EmailFieldProps = {
  ref: Ref<HTMLInputElement>
  value: string
  placeholder?: string
  /** A request is under way. */
  readOnly: boolean
  onChange: (address: string) => void
}

/** The address that somebody signs in with. */
export function EmailField({ onChange, ...input }: EmailFieldProps) {
  // The other props, ref among them, are spread last and so win over the attributes set before
  // them.
  return (
    <label className="field">
      <span className="label">{t('Email address')}</span>
      <input
        className="text-input large"
        type="email"
        autoComplete="email"
        required
        maxLength={254}
        onChange={(event) => onChange(event.target.value)}
        {...input}
      />
    </label>
  )
}
