import type { ReactNode } from 'react'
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
  const draft = useInlineDraft(draftKey, value, save)

  if (type === 'date' && displayValue)
    return (
      <span className={`inline-text ${className}`}>
        <DatePickerButton
          value={draft.text}
          label={label}
          title={title}
          onChange={(date) => {
            draft.change(date)
            void draft.flush()
          }}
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
      <span className="line">
        <span aria-hidden>{`${draft.text || placeholder}  `}</span>
        <input
          size={1}
          value={draft.text}
          placeholder={placeholder}
          maxLength={maxLength}
          aria-label={label}
          title={title}
          onChange={(event) => draft.change(event.target.value)}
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
      </span>
      {(draft.error || draft.saving) && <SaveState draft={draft} />}
    </span>
  )
}
