/*
 * Shows one person's name and email for editing, and a way to delete them. The fields are the
 * parent's: each keystroke hands back a complete new set, and submitting only calls onSave.
 * Deleting first asks in a dialog, and whether that is open is the one state kept here. For the
 * account's own person the email is locked and the delete button is left out.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { t } from '#renderer/data/texts.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { QuestionDialog } from '#renderer/kit/question-dialog.tsx'
import type { PersonFields } from './directory.ts'

type PersonDetailsProps = {
  /** Whom it is about; nobody yet when somebody is added. */
  person?: Person
  /**
   * The sheet spreads a changed set over its details, so the id and the person beside the two
   * fields survive each keystroke.
   */
  fields: PersonFields
  busy: boolean
  error: string
  /** Somebody else is being deleted. */
  isDeleting: boolean
  onChange: (fields: PersonFields) => void
  /**
   * Called at each submit, even when nothing can be saved; the sheet checks that itself before it
   * saves.
   */
  onSave: () => void
  onDelete: (person: Person) => void
}

/** The sheet's other view: a new person, or one to correct. */
export function PersonDetails({
  person,
  fields,
  busy,
  error,
  isDeleting,
  onChange,
  onSave,
  onDelete,
}: PersonDetailsProps) {
  const [isAsking, setAsking] = useState(false)
  // With two text fields a browser submits on Enter only if the form has a submit button, which is
  // why a hidden one stands at its end.
  return (
    <>
      <form
        className="person-details"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault()
          onSave()
        }}
      >
        <label className="field">
          <span className="label">{t('Name')}</span>
          <input
            className="text-input"
            aria-label={t('Person name')}
            placeholder={t('Name')}
            maxLength={person?.is_self ? 100 : 200}
            value={fields.name}
            disabled={busy}
            onFocus={({ currentTarget }) => currentTarget.select()}
            onChange={({ currentTarget }) => onChange({ ...fields, name: currentTarget.value })}
          />
        </label>
        <label className="field">
          <span className="label">{t('Email')}</span>
          <input
            className="text-input"
            type="email"
            aria-label={t('Person email')}
            placeholder={t('Email')}
            maxLength={320}
            value={fields.email}
            disabled={busy || person?.is_self}
            onFocus={({ currentTarget }) => currentTarget.select()}
            onChange={({ currentTarget }) => onChange({ ...fields, email: currentTarget.value })}
          />
        </label>
        <ErrorLine>{error}</ErrorLine>
        {/* The keyboard's own key saves, too. */}
        <button type="submit" hidden />
      </form>
      {person && !person.is_self && (
        <button
          type="button"
          className="button quiet destructive delete-person"
          disabled={busy || isDeleting}
          onClick={() => setAsking(true)}
        >
          <Trash2 aria-hidden />
          {t('Delete person')}
        </button>
      )}
      {isAsking && person && (
        <QuestionDialog
          title={t('Delete person?')}
          text={t('Delete {{v0}} from your people?', { v0: person.name || t('this person') })}
          isFinal
          onClose={() => setAsking(false)}
        >
          <button
            type="button"
            className="button danger"
            disabled={busy || isDeleting}
            onClick={() => {
              // The question goes first, so that it doesn't cover the form, where a failure is
              // shown, while the deletion runs.
              setAsking(false)
              onDelete(person)
            }}
          >
            {t('Delete person')}
          </button>
        </QuestionDialog>
      )}
    </>
  )
}
