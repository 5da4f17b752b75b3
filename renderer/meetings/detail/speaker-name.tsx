import { type ComponentProps, useState } from 'react'
import { flushSync } from 'react-dom'
import { hasUnsavedDraft } from '#renderer/kit/editors/inline-drafts.ts'
import { AttendeeNameInput } from '../people/attendee-name-input.tsx'

type SpeakerNameProps = ComponentProps<typeof AttendeeNameInput> & { label: string }

/** Who speaks. It becomes a field when somebody comes near: a long transcript has thousands of these. */
export function SpeakerName(props: SpeakerNameProps) {
  const [isField, setField] = useState(() => hasUnsavedDraft(props.draftKey))
  if (isField) return <AttendeeNameInput {...props} />

  /** The field stands there when this returns. */
  function becomeField({ currentTarget }: { currentTarget: HTMLElement }) {
    const place = currentTarget.parentElement
    flushSync(() => setField(true))
    return place?.querySelector<HTMLInputElement>('.attendee-name input')
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: with the focus it is a field, which has the keys.
    <span
      className="attendee-name"
      role="combobox"
      aria-label={props.label}
      aria-haspopup="dialog"
      aria-expanded={false}
      tabIndex={0}
      onPointerEnter={becomeField}
      onFocus={(event) => becomeField(event)?.focus()}
      onClick={(event) => becomeField(event)?.click()}
    >
      {props.value}
    </span>
  )
}
