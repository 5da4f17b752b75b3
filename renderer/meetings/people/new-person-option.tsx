/*
 * Adds somebody new at the foot of a people list, first as a plain button and then as a row with a
 * name and an email field. The row holds what is typed and reports it upwards: onChange says
 * whether leaving now would lose something, onCreated hands over the stored person, onExit says
 * that the user gave up. Saving runs as one operation whose busy state locks the fields. If the
 * row has gone by the time a save fails, a toast takes over and offers the same attempt again.
 */
import { Plus, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import { t } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { meetings } from '../meetings.ts'
import { FittedInput } from './fitted-input.tsx'
import { keepFocus } from './person-option.tsx'

/** The list's last entry, which turns into the new person's row. */
export function NewPersonButton({ disabled, onClick }: { disabled?: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      className="option person-option"
      disabled={disabled}
      onMouseDown={keepFocus}
      onClick={onClick}
      data-choice
    >
      <span className="plus">
        <Plus aria-hidden />
      </span>
      <span className="name">{t('New person')}</span>
    </button>
  )
}

type NewPersonOptionProps = {
  /** What was searched in vain is probably the name. */
  name: string
  onChange: (isTouched: boolean) => void
  onCreated: (person: Person) => void
  onExit: () => void
}

export function NewPersonOption({ name: firstName, onChange, onCreated, onExit }: NewPersonOptionProps) {
  // The function itself is the initial value, so React calls it once, and the row keeps that app
  // and directory for as long as it stands.
  const [{ app, directory }] = useState(meetings)
  // The same for every try, so that a repeated one can't make somebody twice.
  const [id] = useState(() => crypto.randomUUID())
  // The searched text only seeds the name. A search changed later doesn't overwrite what is typed
  // here.
  const [fields, setFields] = useState({ name: firstName, email: '' })
  const creation = useOperation()
  const nameField = useRef<HTMLInputElement>(null)
  const isShown = useIsShown()
  const isTouched = !!(fields.name || fields.email)
  // What is being saved isn't lost when its place is left.
  const isHeld = isTouched && !creation.busy

  // The searched text comes selected, so typing replaces it if it wasn't the name after all.
  useEffect(() => nameField.current?.select(), [])
  // During a save this reports false, so the popover may close; after a failure it reports true
  // again. The popover passes a new onChange with each render, which repeats the call, but setting
  // the same state again ends it there.
  useEffect(() => onChange(isHeld), [onChange, isHeld])

  function create() {
    if (!isTouched) return
    void creation.run(async () => {
      try {
        const person = await directory.create(id, fields)
        if (isShown.current) onCreated(person)
      } catch (error) {
        // Thrown on while the row is there, for the operation's error to be drawn beneath it.
        // Without the row nobody would see that, hence the toast.
        if (isShown.current) throw error
        // Keeps the id and the fields of the failed attempt.
        const retry = () => directory.create(id, fields)
        showFailureToast(app, error, { id, text: fields.name, retry })
      }
    })
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it and must neither save nor
    // exit.
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return
    event.preventDefault()
    // The popover around has a key handler of its own, which shouldn't act on these two keys as
    // well.
    event.stopPropagation()
    if (event.key === 'Enter') create()
    else if (!creation.busy) onExit()
  }

  // Read-only and not disabled, so the field keeps the focus and goes on receiving keys during a
  // save.
  const field = { spellCheck: false, readOnly: creation.busy, onKeyDown }
  return (
    <>
      <div className="option tall person-option">
        <PersonAvatar name={fields.name.trim() || '?'} />
        <span className="text">
          <span className="name">
            <FittedInput
              {...field}
              ref={nameField}
              aria-label={t('Person name')}
              placeholder={t('Name')}
              value={fields.name}
              maxLength={200}
              onChange={({ currentTarget }) => setFields({ ...fields, name: currentTarget.value })}
              autoFocus
            />
          </span>
          <FittedInput
            {...field}
            type="email"
            className="email"
            aria-label={t('Person email')}
            placeholder={t('Email')}
            value={fields.email}
            maxLength={320}
            onChange={({ currentTarget }) => setFields({ ...fields, email: currentTarget.value })}
          />
        </span>
        {isTouched && (
          <button
            type="button"
            className="button small"
            aria-label={t('Save new person')}
            disabled={creation.busy}
            onMouseDown={keepFocus}
            onClick={create}
          >
            {t('Save')}
          </button>
        )}
        <IconButton
          className="small"
          title={t('Exit new person')}
          disabled={creation.busy}
          onMouseDown={keepFocus}
          onClick={onExit}
        >
          <X aria-hidden />
        </IconButton>
      </div>
      {creation.error && (
        <Failure className="people-error below-name" retry={t('Retry')} onRetry={create}>
          {creation.error}
        </Failure>
      )}
    </>
  )
}
