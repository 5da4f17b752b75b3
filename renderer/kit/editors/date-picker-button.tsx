import { type ReactNode, useLayoutEffect, useRef } from 'react'
import './date-picker-button.css'

type DatePickerButtonProps = {
  /** "2026-03-31", or empty. */
  value: string
  label: string
  title?: string
  disabled?: boolean
  /** What the button shows. */
  children: ReactNode
  /** A date that is typed goes through several others before it is whole. */
  onChange: (date: string, isTyped: boolean) => void
  /** Nothing more is being typed. */
  onDone?: () => void
}

/** A date in the user's own words that opens the system's date picker. */
export function DatePickerButton(props: DatePickerButtonProps) {
  const { value, children, onChange, onDone, label, ...rest } = props
  const input = useRef<HTMLInputElement>(null)
  const isTyped = useRef(false)
  // Not a controlled field: that would wipe out every half-typed date.
  const showValue = () => {
    if (input.current) input.current.value = value
  }
  useLayoutEffect(showValue)
  return (
    <span className="date-picker-button">
      <span aria-hidden>{children}</span>
      <input
        ref={input}
        type="date"
        // Nothing for the browser to keep, as with the texts beside it.
        autoComplete="off"
        // The year 2026 begins as the year 2 while it is typed.
        min="1000-01-01"
        aria-label={label}
        {...rest}
        // Firefox opens it only for a press on an icon of its own, which nobody sees here. Only users may open it.
        onClick={({ isTrusted, currentTarget }) => {
          isTyped.current = false
          if (isTrusted) currentTarget.showPicker()
        }}
        onKeyDown={({ key, altKey }) => {
          // With Alt an arrow opens the picker.
          isTyped.current = !altKey && /^(\p{N}|Arrow)/u.test(key)
          if (key === 'Enter') onDone?.()
        }}
        onChange={({ target }) => {
          if (target.validity.valid) onChange(target.value, isTyped.current)
        }}
        // The browser forgets to show the focus on the last part of a date, the one that opens the picker.
        onKeyUp={({ key, currentTarget }) => key === 'Tab' && currentTarget.setAttribute('data-tabbed', '')}
        onBlur={({ currentTarget }) => {
          currentTarget.removeAttribute('data-tabbed')
          // Whoever looks at another window, perhaps for the new date, goes on here.
          if (document.activeElement !== currentTarget) {
            // Of a date that is deleted part by part, the browser tells only the first: it is no date any more.
            if (value && !currentTarget.value && currentTarget.validity.valid) onChange('', true)
            else showValue()
          }
          onDone?.()
        }}
      />
    </span>
  )
}
