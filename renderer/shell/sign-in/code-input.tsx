/*
 * Draws the field for a six-digit code as two groups of three slots over the single input of
 * input-otp. The parent owns the value, and typing or pasting only reports to it through onChange
 * and onComplete. A whole code that is pasted goes through takeWholeCode, while a shorter piece is
 * left to the library.
 */
import { OTPInput, REGEXP_ONLY_DIGITS, type SlotProps } from 'input-otp'
import type { ClipboardEvent, Ref } from 'react'
import { t } from '#renderer/data/texts.ts'
import { isWholeCode, onlyDigits } from './code-digits.ts'

type CodeInputProps = {
  ref: Ref<HTMLInputElement>
  value: string
  disabled: boolean
  isRefused: boolean
  /** The id of what tells where the code is. */
  describedBy: string
  onChange: (code: string) => void
  /** The sixth digit was typed, or a whole code pasted. */
  onComplete: (code: string) => void
}

export function CodeInput({
  ref,
  value,
  disabled,
  isRefused,
  describedBy,
  onChange,
  onComplete,
}: CodeInputProps) {
  // A whole code replaces whatever was typed before, wherever the caret stood.
  function takeWholeCode(event: ClipboardEvent) {
    const code = onlyDigits(event.clipboardData.getData('text/plain'))
    // '123 456' goes on as 123456. '1234' stops here, and the library inserts it at the caret.
    if (!isWholeCode(code)) return
    onChange(code)
    // The code is passed along because value still holds the old text until the parent has
    // rendered again.
    onComplete(code)
  }

  return (
    <OTPInput
      ref={ref}
      aria-label={t('Code (sign-in)')}
      aria-describedby={describedBy}
      aria-invalid={isRefused}
      autoComplete="one-time-code"
      autoFocus
      maxLength={6}
      pattern={REGEXP_ONLY_DIGITS}
      pasteTransformer={onlyDigits}
      pushPasswordManagerStrategy="none"
      containerClassName="code-input"
      value={value}
      disabled={disabled}
      onChange={onChange}
      onComplete={onComplete}
      onPaste={takeWholeCode}
      render={({ slots }) => (
        <>
          <SlotGroup slots={slots.slice(0, 3)} />
          <span className="sign" aria-hidden>
            −
          </span>
          <SlotGroup slots={slots.slice(3)} />
        </>
      )}
    />
  )
}

/**
 * The slots only mirror the input's text, so they are hidden from screen readers, which use the
 * labelled input instead.
 */
function SlotGroup({ slots }: { slots: SlotProps[] }) {
  return (
    <span className="group" aria-hidden>
      {slots.map(({ char, isActive, hasFakeCaret }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place.
        <span key={index} className="slot" data-active={isActive}>
          {char}
          {hasFakeCaret && <span className="caret" />}
        </span>
      ))}
    </span>
  )
}
