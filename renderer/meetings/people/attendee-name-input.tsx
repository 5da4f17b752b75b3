import type { Person } from '#common/records/person.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { useInlineDraft } from '#renderer/kit/editors/use-inline-draft.ts'
import './people.css'

type AttendeeNameInputProps = {
  /** The name as the meeting has it. */
  value: string
  /** One for each attendee, and for each segment's speaker: fields with the same key share what is typed. */
  draftKey: string
  /** Who that is. */
  person?: Person
  /** Stores a name in place of `previous`, and whom it stands for if somebody was chosen. */
  save: (name: string, previous: string, person: Person | undefined) => Promise<unknown>
  onSelect?: (person: Person) => void
  /** Takes the attendee out of the meeting. */
  onRemove?: () => Promise<unknown>
  /** What follows on a phone when the user deletes this person from the directory. */
  onDeleteCurrent?: () => Promise<unknown>
  removing?: boolean
  removeDisabled?: boolean
  label?: string
  /** The meeting's other names: they aren't offered. */
  excludedNames?: readonly string[]
}

/** A name that is typed over or chosen from the people. */
export function AttendeeNameInput({ value, draftKey, save, label, removing }: AttendeeNameInputProps) {
  useLocale()
  const draft = useInlineDraft(draftKey, value, (text, previous) => save(text.trim(), previous, undefined))
  return (
    <span className="attendee-name">
      <input
        aria-label={label ?? t('Attendee name: {{v0}}', { v0: value })}
        value={draft.text}
        onChange={({ currentTarget }) => draft.change(currentTarget.value, false)}
        onBlur={() => void draft.flush()}
        placeholder={t('Name')}
        maxLength={200}
        spellCheck={false}
        disabled={draft.saving || removing}
      />
    </span>
  )
}
