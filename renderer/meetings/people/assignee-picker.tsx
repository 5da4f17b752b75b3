/*
 * Shows who an action is assigned to and opens the people to choose somebody else. The stored id
 * is looked up in the directory, and the action's own name fills in where that finds nobody. On a
 * phone layout a sheet opens, which gets `onChange` directly; otherwise a popover does, which runs
 * `onChange` as an operation and closes once it has succeeded. The picker doesn't keep the choice
 * itself: a new assignee appears when the props or the directory change.
 */
import { Pen } from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { MobilePeopleSheet } from './mobile-people-sheet.tsx'
import { Nobody } from './nobody.tsx'
import { PeoplePopover } from './people-popover.tsx'
import { useChoice } from './use-choice.ts'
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
export function AssigneePicker({
  value,
  name = '',
  disabled,
  showName,
  backLabel,
  onChange,
}: AssigneePickerProps) {
  useLocale()
  const phone = usePhoneLayout()
  const { people } = useDirectory()
  // An action without an id is identified by its name.
  const choice = useChoice(value ?? name)
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)

  // An alias finds its person as well as the id does. Somebody deleted isn't found, and the button
  // falls back to `name`.
  const person = value
    ? people.find(({ id, aliases, deleted_at }) => !deleted_at && (id === value || aliases?.includes(value)))
    : undefined
  // The first text that isn't blank wins, so a person with a blank name is called by the action's
  // `name`, and by the email if that is blank, too.
  const label = [person?.name, name, person?.email].find((text) => text?.trim())?.trim() ?? t('Unassigned')
  // Decides between an avatar and the empty face. A name without a person in the directory is
  // enough for an avatar.
  const isSomebody = person || name.trim()
  const close = () => setOpen(false)

  // Focus that has already moved elsewhere is left there.
  function leavePopover() {
    // A press beside it leaves the form around the button, too, and that form has to notice.
    if (document.activeElement?.closest('.people-popover')) trigger.current?.focus()
    // Closing comes last: once the popover is gone, its focused element is gone too, and the check
    // above would find nothing.
    close()
  }

  // For a bare name the sheet gets a made-up person with the id 'current'. The popover gets
  // undefined instead, and `nobody` tells it that the action isn't unassigned.
  return (
    <>
      <PersonTooltip name={label} email={person?.email} isSelf={person?.is_self}>
        <button
          ref={trigger}
          type="button"
          className={showName ? 'assignee named' : 'assignee'}
          aria-label={t('Assignee: {{v0}}', { v0: label })}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          disabled={disabled}
          onClick={() => setOpen(!isOpen)}
        >
          {isSomebody ? <PersonAvatar person={person} name={label} /> : <Nobody />}
          {showName && <span>{label}</span>}
          {showName && <Pen aria-hidden />}
        </button>
      </PersonTooltip>
      {isOpen && phone && (
        <MobilePeopleSheet
          title={t('Assign to')}
          backLabel={backLabel}
          current={person ?? (name.trim() ? { id: 'current', name, email: null, is_self: false } : undefined)}
          choice={choice}
          allowUnassigned
          onSelect={onChange}
          onClose={close}
        />
      )}
      {isOpen && !phone && (
        <AssigneePopover
          opener={trigger}
          current={person}
          nobody={value || name ? 'offered' : 'selected'}
          onChange={onChange}
          onClose={leavePopover}
        />
      )}
    </>
  )
}

type AssigneePopoverProps = Pick<AssigneePickerProps, 'onChange'> & {
  opener: RefObject<HTMLButtonElement | null>
  current: Person | undefined
  /**
   * Offered as long as the action has an id or a name, even one that the directory doesn't know;
   * selected when it has neither.
   */
  nobody: 'offered' | 'selected'
  onClose: () => void
}

/**
 * The rest, `people`, holds `current` and `nobody`, which go on unchanged.
 */
function AssigneePopover({ opener, onChange, onClose, ...people }: AssigneePopoverProps) {
  const choice = useOperation()
  const isShown = useIsShown()

  function choose(person: Person | undefined) {
    // If `onChange` throws, the steps after it don't run: the popover stays open and shows the
    // operation's error.
    void choice.run(async () => {
      await onChange(person)
      // Whoever has gone on meanwhile may be writing elsewhere.
      if (!isShown.current) return
      // The focus returns to the button before `onClose`, which would otherwise find it among the
      // people and move it itself.
      opener.current?.focus()
      onClose()
    })
  }

  return (
    <PeoplePopover
      {...people}
      opener={opener}
      alignsEnd
      label={t('Choose assignee')}
      searchLabel={t('Search assignees')}
      listLabel={t('Assignees')}
      focusSearch
      busy={choice.busy}
      error={choice.error}
      onChoose={choose}
      onClose={onClose}
    />
  )
}
