import { UserRound } from 'lucide-react'
import type { Person } from '#common/records/person.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { useDirectory } from './use-directory.ts'
import './people.css'

type AssigneePickerProps = {
  /** The person's id, or an alias of it. */
  value?: string | null
  /** What the action calls them, for somebody whom the directory doesn't know. */
  name?: string
  disabled?: boolean
  /** The name beside the face. */
  showName?: boolean
  /** Where the phone's sheet leads back to. */
  backLabel?: string
  /** Stores the choice, or nobody; what it throws is shown. */
  onChange: (person: Person | undefined) => Promise<unknown>
}

/** Who does it: a face that opens the people to choose from. */
export function AssigneePicker({ value, name = '', disabled, showName }: AssigneePickerProps) {
  useLocale()
  const { people } = useDirectory()
  const person = value
    ? people.find(({ id, aliases }) => id === value || aliases?.includes(value))
    : undefined
  const label = [person?.name, name, person?.email].find((text) => text?.trim())?.trim() ?? t('Unassigned')
  return (
    <PersonTooltip name={label} email={person?.email} isSelf={person?.is_self}>
      <button
        type="button"
        className={showName ? 'assignee named' : 'assignee'}
        aria-label={t('Assignee: {{v0}}', { v0: label })}
        aria-haspopup="dialog"
        disabled={disabled}
      >
        {person || name.trim() ? <PersonAvatar person={person} name={label} /> : <Nobody />}
        {showName && <span>{label}</span>}
      </button>
    </PersonTooltip>
  )
}

/** Stands where a face would. */
function Nobody() {
  return (
    <span className="face person-face person-avatar nobody" aria-hidden>
      <UserRound />
    </span>
  )
}
