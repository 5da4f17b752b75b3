import { type ComponentProps, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { DatePickerButton } from './date-picker-button.tsx'
import type { SaveDraft } from './inline-drafts.ts'
import { SaveState } from './save-state.tsx'
import { useInlineDraft } from './use-inline-draft.ts'
import './inline-text.css'

type InlineTextProps = {
  draftKey: string
  value: string
  label: string
  save: SaveDraft
  maxLength?: number
  className?: string
  placeholder?: string
  type?: 'text' | 'date'
  /** Puts a date into the user's words. */
  displayValue?: (date: string) => ReactNode
  title?: string
  placeholderIcon?: ReactNode
}

/** In milliseconds: between the month and the day some look into their calendar. */
const timeToTypeDate = 10_000

/** One line of a record, or one date, edited where it stands. */
export function InlineText(props: InlineTextProps) {
  useLocale()
  // Another field's text never stays in the input or under the cursor.
  return <Field key={props.draftKey} {...props} placeholder={props.placeholder ?? t('Unassigned')} />
}

function Field({
  draftKey,
  value,
  label,
  save,
  maxLength = 200,
  className = '',
  placeholder,
  type = 'text',
  displayValue,
  title = value || placeholder,
  placeholderIcon,
}: InlineTextProps & { placeholder: string }) {
  // A text that changed under an input method would get its half-written word twice.
  const [isComposing, setComposing] = useState(false)
  const [shownValue, setShownValue] = useState(value)
  if (!isComposing && shownValue !== value) setShownValue(value)
  const draft = useInlineDraft(draftKey, shownValue, save)

  if (type === 'date' && displayValue)
    return (
      <span className={`inline-text ${className}`}>
        <DatePickerButton
          value={draft.text}
          label={label}
          title={title}
          // Every digit makes another date, and that could take the field out of a filtered list.
          onChange={(date, isTyped) => {
            draft.change(date, true, timeToTypeDate)
            if (!isTyped) void draft.flush()
          }}
          onDone={() => void draft.flush()}
        >
          {draft.text ? (
            displayValue(draft.text)
          ) : (
            <span className="placeholder">
              {placeholder}
              {placeholderIcon}
            </span>
          )}
        </DatePickerButton>
        {draft.error && <SaveState draft={draft} />}
      </span>
    )

  return (
    <span className={`inline-text ${className}`}>
      <WrappingField
        value={draft.text}
        placeholder={placeholder}
        maxLength={maxLength}
        aria-label={label}
        title={title}
        enterKeyHint="done"
        // It is one line, however many it takes to show it.
        onChange={(event) => draft.change(event.target.value.replace(/\s*\n\s*/g, ' '))}
        onCompositionStart={() => setComposing(true)}
        onCompositionEnd={() => setComposing(false)}
        onBlur={() => void draft.flush()}
        data-discards-by-escape
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key !== 'Enter' && event.key !== 'Escape') return
          event.preventDefault()
          if (event.key === 'Escape') draft.reset()
          // Leaving the field saves what is still unsaved.
          event.currentTarget.blur()
        }}
      />
      {(draft.error || draft.saving) && <SaveState draft={draft} />}
    </span>
  )
}

/** A field as wide and as high as its text. The hidden copy gives it its size. */
export function WrappingField(props: ComponentProps<'textarea'> & { value: string }) {
  const field = useRef<HTMLTextAreaElement>(null)
  useSteadyCaret(field, props.value)
  useLayoutEffect(() => {
    // React would write every text into the element as well, and Chromium forget by that where Tab goes on.
    if (field.current) Object.defineProperty(field.current, 'defaultValue', { value: '', writable: true })
  }, [])
  return (
    <span className="line">
      <span aria-hidden>{props.value || props.placeholder}</span>
      {/* Browsers would copy the text of each field with every entry of their history: thousands take 80 ms. */}
      <textarea ref={field} rows={1} cols={1} autoComplete="off" {...props} />
    </span>
  )
}

/** Keeps the caret beside its words when others change the text: the browser would put it at the end. */
function useSteadyCaret(field: RefObject<HTMLTextAreaElement | null>, text: string) {
  // The field still has the former text.
  const { value: former = text, selectionStart = 0, selectionEnd = 0 } = field.current ?? {}
  useLayoutEffect(() => {
    if (former === text || document.activeElement !== field.current) return
    const follow = (place: number) =>
      text.startsWith(former.slice(0, place)) ? place : Math.max(0, place + text.length - former.length)
    field.current?.setSelectionRange(follow(selectionStart), follow(selectionEnd))
  })
}
