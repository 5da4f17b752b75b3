import type { ComponentProps } from 'react'
import './people.css'

/** A field as wide as its text, in every browser. The hidden copy gives it its size. */
export function FittedInput({ className = '', ...field }: ComponentProps<'input'> & { value: string }) {
  return (
    <span className={`fitted-input ${className}`}>
      <span aria-hidden>{field.value || field.placeholder}</span>
      <input {...field} />
    </span>
  )
}
