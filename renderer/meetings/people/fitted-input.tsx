import type { ComponentProps, FocusEvent, MouseEvent } from 'react'
import './people.css'

type FittedInputProps = ComponentProps<'input'> & { value: string }

/**
 * A field as wide as its text, in every browser: the hidden copy gives it its size. What is typed takes the place of
 * what stands there.
 */
export function FittedInput({ className = '', onFocus, ...field }: FittedInputProps) {
  function select(event: FocusEvent<HTMLInputElement>) {
    if (!field.readOnly) event.currentTarget.select()
    onFocus?.(event)
  }

  return (
    <span className={`fitted-input ${className}`}>
      <span aria-hidden>{field.value || field.placeholder}</span>
      <input {...field} onFocus={select} onMouseDown={focusFirst} />
    </span>
  )
}

/** Safari would put the caret where the field is pressed, and so take the selection back. */
function focusFirst(event: MouseEvent<HTMLInputElement>) {
  if (event.currentTarget === document.activeElement) return
  event.preventDefault()
  event.currentTarget.focus()
}
