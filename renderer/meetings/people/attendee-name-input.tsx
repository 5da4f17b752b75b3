import { X } from 'lucide-react'
import { type FocusEvent, type KeyboardEvent, useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Person } from '#common/records/person.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { SaveState } from '#renderer/kit/editors/save-state.tsx'
import { useInlineDraft } from '#renderer/kit/editors/use-inline-draft.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { moveByKey } from '#renderer/kit/menu-keys.ts'
import { FittedInput } from './fitted-input.tsx'
import { MobilePeopleSheet } from './mobile-people-sheet.tsx'
import { choices, PeoplePopover } from './people-popover.tsx'
import { keepFocus } from './person-option.tsx'
import { useChoice } from './use-choice.ts'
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
export function AttendeeNameInput({
  value,
  draftKey,
  person,
  save,
  onSelect,
  onRemove,
  onDeleteCurrent,
  removing = false,
  removeDisabled = false,
  label,
  excludedNames,
}: AttendeeNameInputProps) {
  useLocale()
  const phone = usePhoneLayout()
  const popoverId = useId()
  const place = useRef<HTMLSpanElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [isOpen, setOpen] = useState(false)
  /** Whom the text stands for, until something is typed. */
  const chosen = useRef<Person>(undefined)
  const choice = useChoice(value)
  const draft = useInlineDraft(draftKey, value, async (text, previous) => {
    if (!text.trim()) throw new Error(t('Enter an attendee name.'))
    await save(text.trim(), previous, chosen.current)
  })
  const current: Person = person ?? { id: `current:${draftKey}`, name: value, email: null, is_self: false }
  const isBusy = draft.saving || removing

  function submit() {
    setOpen(false)
    // The service tidies names, and the next edit has to name what stands there.
    const tidy = draft.text.trim()
    if (tidy && tidy !== draft.text) draft.change(tidy, false)
    void draft.flush()
  }

  function cancel() {
    // Drawn at once: leaving the field saves what stands there.
    flushSync(() => {
      draft.reset()
      setOpen(false)
    })
    field.current?.blur()
  }

  function choose(next: Person | undefined) {
    if (!next || draft.saving) return
    const isOther = next.id !== current.id
    const wasAmongPeople = document.getElementById(popoverId)?.contains(document.activeElement)
    chosen.current = isOther ? next : person
    onSelect?.(next)
    draft.reset()
    draft.change(next.name, false)
    setOpen(false)
    // Somebody else may have the same name.
    void draft.flush(isOther)
    // The keyboard goes on from the name, unless its user has gone on while the chosen person's own name was saved.
    if (wasAmongPeople) place.current?.focus({ preventScroll: true })
  }

  function leave({ relatedTarget }: FocusEvent) {
    // Somebody who looks at another window hasn't left the field.
    if (phone || document.activeElement === field.current) return
    if (document.getElementById(popoverId)?.contains(relatedTarget)) return
    if (relatedTarget !== place.current && place.current?.contains(relatedTarget)) setOpen(false)
    else submit()
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    const isArrow = ['ArrowDown', 'ArrowUp'].includes(event.key)
    if (event.key === 'Escape') cancel()
    else if (phone && (isArrow || ['Enter', ' '].includes(event.key))) setOpen(true)
    else if (isArrow) {
      flushSync(() => setOpen(true))
      const popover = document.getElementById(popoverId)
      if (popover) moveByKey(popover, event.key, choices)
    } else if (event.key === 'Enter') {
      submit()
      void draft.retry()
      field.current?.blur()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }

  function onPopoverKey(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    cancel()
    // What had the focus among the people has gone.
    place.current?.focus({ preventScroll: true })
  }

  return (
    <>
      <span ref={place} className="attendee-name" tabIndex={-1}>
        <FittedInput
          ref={field}
          aria-label={label ?? t('Attendee name: {{v0}}', { v0: value })}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          aria-controls={isOpen && !phone ? popoverId : undefined}
          role="combobox"
          value={draft.text}
          placeholder={t('Name')}
          maxLength={200}
          spellCheck={false}
          readOnly={phone}
          disabled={isBusy}
          onFocus={() => !phone && setOpen(true)}
          onClick={() => setOpen(true)}
          onBlur={leave}
          onKeyDown={onKeyDown}
          onChange={({ currentTarget }) => {
            chosen.current = undefined
            draft.change(currentTarget.value, false)
            setOpen(true)
          }}
        />
        {onRemove && !phone && (
          <button
            type="button"
            className="remove"
            aria-label={t('Remove {{v0}} from meeting', { v0: value })}
            disabled={removeDisabled || isBusy}
            onBlur={leave}
            onMouseDown={keepFocus}
            onClick={() => {
              cancel()
              void onRemove()
            }}
          >
            {isBusy ? <LoadingSpinner size={12} /> : <X aria-hidden />}
          </button>
        )}
        {draft.error && <SaveState draft={draft} />}
      </span>
      {isOpen && phone && (
        <MobilePeopleSheet
          title={onRemove ? t('Change attendee') : t('Select speaker')}
          current={current}
          choice={choice}
          excludedNames={excludedNames}
          onSelect={async (next) => {
            if (!next) return
            await save(next.name, value, next)
            onSelect?.(next)
          }}
          onRemove={onRemove}
          onDeleteCurrent={onDeleteCurrent}
          onClose={() => {
            setOpen(false)
            field.current?.blur()
          }}
        />
      )}
      {isOpen && !phone && (
        <PeoplePopover
          id={popoverId}
          opener={place}
          label={t('Choose attendee')}
          searchLabel={t('Search people')}
          listLabel={t('People')}
          current={current}
          excludedNames={excludedNames}
          busy={draft.saving}
          onChoose={choose}
          onKeyDown={onPopoverKey}
          onClose={submit}
        />
      )}
    </>
  )
}
